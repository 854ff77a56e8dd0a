// npx tsx demo/main.ts [--port 8000] [--ws-port 8765] [--push seconds] [--app-version 1.2.0/120]
import { parseArgs } from 'node:util'
import { createDemo } from './server'

const { values } = parseArgs({
  options: {
    port: { type: 'string', default: '8000' },
    // Where the app is while it is being developed.
    'app-port': { type: 'string' },
    'ws-port': { type: 'string', default: '8765' },
    push: { type: 'string' },
    'app-version': { type: 'string' },
  },
})

/**
 * 1.2.0/120 becomes the name 1.2.0 and the code 120. Without the option the name stays empty and
 * no version is passed on.
 */
const [name = '', code] = values['app-version']?.split('/') ?? []
/**
 * Number(undefined) would be NaN, so a missing option stays undefined. That means one notice per
 * person, while 0 means none.
 */
const push = values.push === undefined ? undefined : Number(values.push)
const demo = createDemo({ push, version: name ? { name, code: Number(code) } : undefined })

try {
  await demo.listen(Number(values.port), Number(values['ws-port']))
  // The app port changes only the printed address; the server still listens on the port option.
  console.log(`The app runs on http://localhost:${values['app-port'] ?? values.port}
  demo / demo   every right, two tenants
  tech / tech   a technician with few rights, one tenant
  wangfang / wangfang   decides what demo has submitted`)
  if (values.port !== '8000') {
    console.log(`The app looks for its server on port 8000. Give it http://localhost:${values.port} on the sign-in screen,
under "授权设定" (Auth Settings).`)
  }
} catch (error) {
  const { code: reason, port } = error as NodeJS.ErrnoException & { port?: number }
  console.error(
    reason === 'EADDRINUSE'
      ? `Port ${port} is taken: end what uses it, or choose others with npm start -- --port 8001 --ws-port 8766`
      : error,
  )
  // One of the two servers may already be listening, and that would keep the process running.
  process.exit(1)
}
