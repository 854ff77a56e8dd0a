// What the commands need before they can run. Uses nothing but Node, so it works on a fresh machine.
import { execFileSync, spawn } from 'node:child_process'
import { createHash } from 'node:crypto'
import {
  accessSync,
  constants,
  existsSync,
  readFileSync,
  readdirSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { delimiter, dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'

export const root = join(dirname(fileURLToPath(import.meta.url)), '..')
const bin = (name) => join(root, 'node_modules', '.bin', name)

/** Runs a program in the project's folder; resolves with its exit code. */
export function run(command, args = [], options = {}) {
  const program = existsSync(bin(command)) ? bin(command) : command
  const child = spawn(program, args, {
    cwd: root,
    stdio: 'inherit',
    shell: process.platform === 'win32',
    ...options,
  })
  const ended = new Promise((done) => {
    child.once('exit', (code) => done(code ?? 1))
    child.once('error', (error) => {
      console.error(`${command}: ${error.message}`)
      done(1)
    })
  })
  return Object.assign(ended, { child })
}

function stamp(file, value) {
  try {
    return readFileSync(file, 'utf8') === value
  } catch {
    return false
  }
}

/** Installs the packages when the lock file has changed since the last installation. */
export async function ensurePackages() {
  const mark = join(root, 'node_modules', '.installed')
  const lock = readFileSync(join(root, 'package-lock.json'))
  const wanted = createHash('sha256').update(lock).update(process.version).digest('hex')
  if (stamp(mark, wanted)) return
  console.log('Installing packages …')
  const code = await run('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'])
  // Without a network npm may end well. This file is the last that it writes.
  if (code !== 0 || !existsSync(join(root, 'node_modules', '.package-lock.json'))) {
    throw new Error('The packages could not be installed. Is there a network? npm’s own words stand above.')
  }
  writeFileSync(mark, wanted)
}

function* filesBelow(path) {
  const full = join(root, path)
  if (!existsSync(full)) return
  if (!statSync(full).isDirectory()) {
    yield path
    return
  }
  for (const name of readdirSync(full).toSorted()) yield* filesBelow(join(path, name))
}

/** The build that demo, tests and bench run. `dist/` is for releases: it may call a real server. */
export const demoBuild = join('node_modules', '.demo')

/** Builds the app for them when a file or a setting that it is made of has changed since the last time. */
export async function ensureBuild() {
  // Empty, it also replaces what a file of settings says.
  const env = { ...process.env, VITE_SERVER_ADDRESS: '' }
  const settings = Object.entries(env).filter(([name]) => name.startsWith('VITE_'))
  const hash = createHash('sha256').update(JSON.stringify(settings.toSorted()))
  const written = readdirSync(root).filter((name) => name.startsWith('.env'))
  const sources = ['src', 'public', 'index.html', 'vite.config.ts', 'package.json', 'package-lock.json']
  for (const source of [...sources, ...written]) {
    for (const file of filesBelow(source)) {
      if (!file.endsWith('.test.ts')) hash.update(file).update(readFileSync(join(root, file)))
    }
  }
  const mark = join(root, 'node_modules', '.built')
  const wanted = hash.digest('hex')
  if (existsSync(join(root, demoBuild, 'index.html')) && stamp(mark, wanted)) return
  console.log('Building the app …')
  const code = await run('vite', ['build', '--logLevel', 'warn', '--outDir', demoBuild], { env })
  if (code !== 0) throw new Error('The app could not be built: see the lines above.')
  writeFileSync(mark, wanted)
}

// The shell has no window to draw, which makes it the fastest.
const browsers = [
  'chromium-headless-shell',
  'chromium',
  'chromium-browser',
  'google-chrome-stable',
  'google-chrome',
  'chrome',
  'msedge',
]
const applications = [
  '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
  '/Applications/Chromium.app/Contents/MacOS/Chromium',
]

function executable(file) {
  try {
    accessSync(file, constants.X_OK)
    return true
  } catch {
    return false
  }
}

/** The Chromium that the browser tests use: CHROMIUM_PATH, else one found on the machine. */
export function findChromium() {
  if (process.env.CHROMIUM_PATH) return process.env.CHROMIUM_PATH
  const folders = (process.env.PATH ?? '').split(delimiter)
  const candidates = browsers.flatMap((name) => folders.map((folder) => join(folder, name)))
  return [...candidates, ...applications].find(executable)
}

/** Finds Chromium, or installs it from the system's packages when this user may do so. */
export function ensureChromium() {
  const found = findChromium()
  if (found) return found
  if (process.getuid?.() === 0 && existsSync('/usr/bin/apt-get')) {
    console.log('Installing Chromium from the system’s packages …')
    const options = {
      stdio: ['ignore', 'ignore', 'inherit'],
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    }
    execFileSync('apt-get', ['update', '-qq'], options)
    // Not every system has the shell by itself.
    for (const name of browsers.slice(0, 2)) {
      try {
        execFileSync('apt-get', ['install', '-y', '-qq', name, 'fonts-noto-cjk'], options)
      } catch {
        continue
      }
      const installed = findChromium()
      if (installed) return installed
    }
  }
  throw new Error('The browser tests need Chromium: install it, or name it in CHROMIUM_PATH.')
}

/** Runs a command's work and ends the process with its exit code; a failure of the set-up is told in one line. */
export async function main(work) {
  try {
    const [major, minor] = process.versions.node.split('.').map(Number)
    if (major < 20 || (major === 20 && minor < 19)) {
      throw new Error(
        `This is Node ${process.versions.node}. Install 20.19 or newer from https://nodejs.org.`,
      )
    }
    process.exitCode = (await work()) ?? 0
  } catch (error) {
    console.error(error instanceof Error ? error.message : error)
    process.exitCode = 1
  }
}
