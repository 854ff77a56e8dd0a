/** How the checklist is looked at: by category, item by item, or by pictures of the parts. */
export type ChecklistMode = 'grouped' | 'list' | 'parts'
