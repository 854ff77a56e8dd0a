// npm run dev: the app with reload on http://localhost:5173, the demo server beside it.
import { ensurePackages, main, run } from './setup.mjs'

await main(async () => {
  await ensurePackages()
  const server = run('tsx', ['watch', '--clear-screen=false', 'demo/main.ts', '--app-port', '5173'])
  const code = await run('vite', [])
  server.child.kill()
  return code
})
