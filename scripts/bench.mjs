// npm run bench: measures the app beside bare pages that draw the same, on a processor slowed four times.
import { ensureBuild, ensureChromium, ensurePackages, main, run } from './setup.mjs'

await main(async () => {
  await ensurePackages()
  process.env.CHROMIUM_PATH = ensureChromium()
  await ensureBuild()
  return run('tsx', ['bench/main.ts'])
})
