/** Before the first walk: the app as it is now. */
export { ensureBuild as default } from '../scripts/setup.mjs'
