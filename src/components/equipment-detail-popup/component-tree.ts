/** The components of the shown equipment: what is loaded, and what is unfolded. */
import { computed, reactive, watch } from 'vue'
import * as store from '@/platform/storage/store'
import type { Equipment } from '@/types'
import { getEquipments } from '@/utils/api'
import { writeLog } from '@/utils/log'

interface Branch {
  children: Equipment[]
  state: 'loading' | 'loaded' | 'failed'
}

/** Which parts of the tree were unfolded when an equipment was shown last. */
interface View {
  open: boolean
  nodes: Set<string>
}

export type ComponentTree = ReturnType<typeof useComponentTree>

/** Equipment may have been added or deleted since, or belong to another company. */
const currentData = () => `${store.get('kalvio_tenant_id')} ${store.get('kalvio_equipment_refresh_version')}`

export function useComponentTree(shownId: () => string | undefined) {
  const branches = reactive(new Map<string, Branch>())
  const views = reactive(new Map<string, View>())
  let data = currentData()

  async function load(id: string): Promise<void> {
    const found = branches.get(id)
    if (found && found.state !== 'failed') return
    // A branch that is forgotten meanwhile takes its reply along.
    const branch = reactive<Branch>({ children: [], state: 'loading' })
    branches.set(id, branch)
    try {
      const { rows } = await getEquipments({
        parent_equipment_id: id,
        page: 1,
        page_size: 200,
        sort_by: 'equipment_id',
        order: 'asc',
      })
      branch.children = rows.map((child) => ({
        ...child,
        __is_structure_child: true,
        __parent_equipment_id: id,
      }))
      branch.state = 'loaded'
    } catch (error) {
      writeLog('warn', 'components/equipment-detail-popup', '[EquipmentDetailPopup] 加载子件失败:', error)
      branch.state = 'failed'
    }
  }

  watch(
    shownId,
    (id) => {
      if (data !== currentData()) {
        data = currentData()
        branches.clear()
      }
      if (!id) {
        views.clear()
        return
      }
      if (!views.has(id)) views.set(id, { open: false, nodes: new Set() })
      // The number of components is shown before they are.
      void load(id)
    },
    { immediate: true },
  )

  const view = computed(() => views.get(shownId() ?? ''))

  return {
    branch: (id: string | undefined) => branches.get(id ?? ''),
    load,
    isOpen: computed(() => view.value?.open ?? false),
    setOpen(open: boolean): void {
      const id = shownId()
      if (!view.value || !id) return
      view.value.open = open
      if (open) void load(id)
    },
    isUnfolded: (id: string) => view.value?.nodes.has(id) ?? false,
    toggle(id: string): void {
      if (view.value?.nodes.delete(id)) return
      view.value?.nodes.add(id)
      void load(id)
    },
  }
}
