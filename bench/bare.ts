/** Builds pages that draw the app's own markup and style sheets with Vue, and do nothing else. */
import { mkdir, writeFile } from 'node:fs/promises'
import { resolve } from 'node:path'
import vue from '@vitejs/plugin-vue'
import { build } from 'vite'
import { serve } from './browser'

export const cache = (name: string) => resolve('node_modules/.cache/bench', name)

const page = `<!doctype html>
<html lang="zh-CN">
  <head>
    <meta charset="utf-8" />
    <meta name="viewport" content="width=device-width, initial-scale=1, viewport-fit=cover" />
    <link rel="icon" href="/icon.svg" />
  </head>
  <body>
    <div id="app"></div>
    <script type="module" src="./main.js"></script>
  </body>
</html>
`

const script = `import { createApp } from 'vue'
import './styles.css'
import App from './App.vue'

createApp(App).mount('#app')
`

/** A tap opens the second screen and the back key closes it; between tabs, which replace each other, taps lead both ways. */
const twoScreens = (areTabs: boolean) => `<script setup>
import { ref } from 'vue'
import First from './Screen0.vue'
import Second from './Screen1.vue'

const isOpen = ref(false)
addEventListener('popstate', () => (isOpen.value = false))
function turn() {
  isOpen.value = !isOpen.value
  if (isOpen.value) history.pushState(null, '')
}
</script>
<template>
  <div @click="turn">
    <First ${areTabs ? 'v-if' : 'v-show'}="!isOpen" />
    <Second v-if="isOpen" />
  </div>
</template>
`
const oneScreen = `<script setup>
import First from './Screen0.vue'
</script>
<template><First /></template>
`

/** Builds and serves a page of one or two screens; resolves with its address. */
export async function serveBarePage(
  name: string,
  styles: string,
  screens: string[],
  { areTabs = false } = {},
): Promise<string> {
  const root = cache(name)
  await mkdir(root, { recursive: true })
  const files = {
    'index.html': page,
    'main.js': script,
    'styles.css': styles,
    'App.vue': screens.length > 1 ? twoScreens(areTabs) : oneScreen,
    ...Object.fromEntries(
      screens.map((markup, index) => [`Screen${index}.vue`, `<template>${markup}</template>\n`]),
    ),
  }
  await Promise.all(Object.entries(files).map(([file, text]) => writeFile(resolve(root, file), text)))
  const outDir = resolve(root, 'dist')
  await build({
    configFile: false,
    root,
    publicDir: resolve('public'),
    logLevel: 'error',
    // Addresses of pictures and braces are what they are in the markup.
    plugins: [
      vue({ template: { transformAssetUrls: false, compilerOptions: { delimiters: ['\0', '\0'] } } }),
    ],
    build: { outDir, emptyOutDir: true, target: 'es2022' },
  })
  return serve(outDir)
}
