/*
 * Types into a bare input inside a stacked screen, announces another tenant and checks whether the
 * field is empty, thus built anew, or still holds its text.
 */
import { mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import { h } from 'vue'
import { useUnsaved } from '@/composables/asking/unsaved'
import { emit } from '@/platform/bus'
import { newScreen } from '@/platform/screens/pages'
import StackedScreen from './StackedScreen.vue'

// The first is marked perTenant in the routes, the second is not but reports unsaved input; the
// third is neither and keeps "typed".
it.each([
  ['quotation-create', false, ''],
  ['shift-handover', true, ''],
  ['workorders', false, 'typed'],
] as const)(
  'begins a form anew for another tenant, and leaves other screens as they are: %s',
  async (name, isHalfWritten, left) => {
    const screen = newScreen(name, {}, { setup: () => (useUnsaved(() => isHalfWritten), () => h('input')) })
    const stacked = mount(StackedScreen, { props: { screen } })
    await stacked.get('input').setValue('typed')
    emit('tenant-changed', { tenantId: 'T-2', tenantName: '' })
    await new Promise((resolve) => setTimeout(resolve))
    expect(stacked.get('input').element.value).toBe(left)
  },
)
