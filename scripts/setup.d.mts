/**
 * Declares for TypeScript what it may import from `setup.mjs`.
 */
export const demoBuild: string
export function ensureBuild(): Promise<void>
export function findChromium(): string | undefined
