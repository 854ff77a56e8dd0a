import { fileURLToPath } from 'node:url'
import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vite'

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url))

/** The building blocks in all their states, for development. No part of the build. */
export default defineConfig({
  root: here('.'),
  publicDir: here('../public'),
  cacheDir: here('../node_modules/.vite-gallery'),
  plugins: [vue()],
  resolve: { alias: { '@': here('../src') } },
  server: { port: 5180, fs: { allow: [here('..')] } },
})
