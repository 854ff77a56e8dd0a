// npm test: installs what is missing, then checks everything. `npm test -- --no-browser` leaves the browser tests out.
import { ensureBuild, ensureChromium, ensurePackages, main, run } from './setup.mjs'

/** Runs a step and keeps its output together, so that steps can run side by side. */
async function step(name, command, args) {
  const began = Date.now()
  const running = run(command, args, {
    stdio: ['ignore', 'pipe', 'pipe'],
    env: { ...process.env, FORCE_COLOR: '0' },
  })
  const lines = []
  running.child.stdout.on('data', (data) => lines.push(data))
  running.child.stderr.on('data', (data) => lines.push(data))
  const code = await running
  console.log(
    `── ${name}: ${code === 0 ? 'passed' : 'FAILED'} in ${((Date.now() - began) / 1000).toFixed(1)} s`,
  )
  const output = Buffer.concat(lines).toString().trim()
  if (output && (code !== 0 || name === 'unit tests')) console.log(output)
  return code === 0
}

await main(async () => {
  await ensurePackages()
  const browser = !process.argv.includes('--no-browser')
  if (browser) process.env.CHROMIUM_PATH = ensureChromium()
  const checks = await Promise.all([
    step('lint', 'oxlint', ['--deny-warnings']),
    step('format', 'oxfmt', ['--check', '.']),
    step('types', 'vue-tsc', ['--noEmit']),
    step('unit tests', 'vitest', ['run', '--reporter=default']),
    ensureBuild().then(
      () => true,
      (error) => {
        console.error(error.message)
        return false
      },
    ),
  ])
  if (!checks.every(Boolean)) return 1
  return browser ? run('playwright', ['test']) : 0
})
