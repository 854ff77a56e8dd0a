import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import vue from '@vitejs/plugin-vue'
import { VitePWA } from 'vite-plugin-pwa'
import type { Plugin } from 'vite'
import { defineConfig } from 'vitest/config'

/** The app's own files are kept on the device, so that it starts without a network. Nothing else is. */
const offlineStart = VitePWA({
  // A new release waits until the tabs of the old one are closed: they still need their files.
  registerType: 'prompt',
  injectRegister: null,
  manifest: {
    name: 'Kalvio设备运维',
    short_name: 'KalvioEM',
    lang: 'zh-CN',
    start_url: '/',
    display: 'standalone',
    orientation: 'portrait',
    theme_color: '#2563EB',
    background_color: '#2563EB',
    icons: [
      { src: '/icon-192.png', sizes: '192x192', type: 'image/png' },
      { src: '/icon-512.png', sizes: '512x512', type: 'image/png' },
      { src: '/icon-maskable.png', sizes: '512x512', type: 'image/png', purpose: 'maskable' },
      { src: '/icon.svg', sizes: 'any', type: 'image/svg+xml' },
    ],
  },
  workbox: {
    globPatterns: ['**/*'],
    // The pages for developers are none of the app's.
    globIgnores: ['**/*.map', 'static/**', 'licenses.md'],
    maximumFileSizeToCacheInBytes: 5_000_000,
    clientsClaim: true,
    // The server's own pages and files stay the server's.
    navigateFallbackAllowlist: [/^\/$/, /\/landing\//],
  },
  integration: {
    // Some web servers answer a page for a file that they don't have: kept in its place, it would stop the app for good.
    beforeBuildServiceWorker({ workbox }) {
      const hashOf = (file: string) =>
        createHash('sha256')
          .update(readFileSync(join(workbox.globDirectory!, file)))
          .digest('base64')
      workbox.manifestTransforms = [
        (files) => ({
          manifest: files.map((file) => ({ ...file, integrity: `sha256-${hashOf(file.url)}` })),
        }),
      ]
    },
  },
})

/**
 * All icons stand in one module, which a build keeps in one piece: the first screen would load those of every screen.
 * Taken from their own files, each goes to the screens that draw it.
 */
const iconsByFile: Plugin = {
  name: 'icons-by-file',
  apply: 'build',
  transform: {
    filter: { code: '@fortawesome/free-' },
    handler: (code) =>
      code.replace(
        /import\s*\{([^}]+)\}\s*from\s*['"](@fortawesome\/free-\w+-svg-icons)['"]/g,
        (_, names: string, icons: string) =>
          names
            .split(',')
            .map((name) => name.trim())
            .filter(Boolean)
            .map((name) => `import { ${name} } from '${icons}/${name.split(' ')[0]}'`)
            .join(';'),
      ),
  },
}

/** Chromium compiles what every start runs while it loads, not function by function when each is called. */
const compiledWhileLoading: Plugin = {
  name: 'compiled-while-loading',
  generateBundle: {
    order: 'post',
    handler(_, bundle) {
      for (const file of Object.values(bundle)) {
        // It has to be the first line.
        if (file.type === 'chunk' && file.isEntry) file.code = `//# allFunctionsCalledOnLoad\n${file.code}`
      }
    },
  },
}

/** Vite lists the packages whose scripts are in the app. What comes as a file, and the service worker, it doesn't see. */
const moreLicenses: Plugin = {
  name: 'more-licenses',
  generateBundle: {
    order: 'post',
    handler(_, bundle) {
      const list = bundle['licenses.md']
      if (list?.type !== 'asset') return
      for (const file of [
        'workbox-core/LICENSE',
        'pdfjs-dist/cmaps/LICENSE',
        'pdfjs-dist/standard_fonts/LICENSE_FOXIT',
        'pdfjs-dist/wasm/LICENSE_JBIG2',
        'pdfjs-dist/wasm/LICENSE_PDFJS_JBIG2',
        'pdfjs-dist/wasm/LICENSE_OPENJPEG',
        'pdfjs-dist/wasm/LICENSE_PDFJS_OPENJPEG',
      ]) {
        list.source += `\n## ${file}\n\n${readFileSync(join('node_modules', file), 'utf8').trim()}\n`
      }
      // It is inside the wasm of the scanner, and its package brings no text of its own.
      list.source += '\n## zxing-cpp (Apache-2.0)\n\nUnder the same license text as pdfjs-dist.\n'
    },
  },
}

export default defineConfig({
  plugins: [vue(), iconsByFile, compiledWhileLoading, moreLicenses, offlineStart],
  resolve: { alias: { '@': fileURLToPath(new URL('./src', import.meta.url)) } },
  build: {
    target: ['chrome92', 'ios15.4'],
    license: { fileName: 'licenses.md' },
    chunkSizeWarningLimit: 900,
    rolldownOptions: {
      output: {
        // Each file costs a weak line a moment. What three screens share is one; what the start needs stays with it.
        codeSplitting: {
          groups: [
            { name: 'start', tags: ['$initial'], priority: 1 },
            { name: 'shared', minShareCount: 3 },
          ],
        },
      },
    },
  },
  server: { port: 5173, proxy: { '/api': 'http://localhost:8000' } },
  test: {
    environment: 'happy-dom',
    // Node has a `localStorage` of its own by now, which stands in the way of the environment's.
    execArgv: ['--no-experimental-webstorage'].filter((flag) =>
      process.allowedNodeEnvironmentFlags.has(flag),
    ),
    include: ['src/**/*.test.ts', 'demo/**/*.test.ts'],
    setupFiles: ['./scripts/test-setup.ts'],
    // A busy machine is no fault.
    testTimeout: 120_000,
    hookTimeout: 120_000,
    expect: { poll: { timeout: 60_000 } },
    // What a passing test logs is noise.
    silent: 'passed-only',
    restoreMocks: true,
    // The database in memory runs on `setImmediate`: faked, what a test left open would never end.
    fakeTimers: {
      toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date', 'performance'],
    },
    unstubGlobals: true,
    // Its components import styles.
    server: { deps: { inline: ['vant'] } },
  },
})
