/** What the cards of a checklist ask of the screen around them. */
import { inject, type InjectionKey, type Ref } from 'vue'
import type { ChecklistItem } from './item'
import type { Written } from './parts'

/** Readers that fill an item in. A card shows their buttons when the screen provides them. */
export interface Assists {
  /** Reads a number from a photo. */
  openOCRForItem(item: ChecklistItem): void
  openVoiceForItem(item: ChecklistItem): void
  getKnowledgeRecommendation(item: ChecklistItem): void
  /** The item that somebody is speaking for. */
  listening: Readonly<Ref<ChecklistItem | null>>
}

export interface ItemTools {
  readOnly: Readonly<Ref<boolean>>
  takePhoto(item: ChecklistItem): void
  removePhoto(item: ChecklistItem, index: number): void
  openSignaturePad(item: ChecklistItem): void
  clearSignature(item: ChecklistItem): void
  /** Somebody is writing in this part of the item, or has left it: only then it shows what colleagues have entered there. */
  write(item: ChecklistItem, part?: Written): void
  /** Asks what others have entered meanwhile, for a moment only. */
  renew?(): Promise<void>
  assists?: Assists
  /** The item that somebody is led to: its card comes into view each time that this is triggered. */
  sought: Readonly<Ref<ChecklistItem | null>>
}

export const itemToolsKey: InjectionKey<ItemTools> = Symbol('item tools')

export function useItemTools(): ItemTools {
  const tools = inject(itemToolsKey)
  if (!tools) throw new Error('a checklist needs its item tools')
  return tools
}
