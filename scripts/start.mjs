// npm start: installs, builds and serves the app with the demo server.
import { ensureBuild, ensurePackages, main, run } from './setup.mjs'

await main(async () => {
  await ensurePackages()
  await ensureBuild()
  return run('tsx', ['demo/main.ts', ...process.argv.slice(2)])
})
