import { defineConfig } from '@playwright/test'
import { filmOf } from './e2e/camera'
import { findChromium } from './scripts/setup.mjs'

// The app talks to ports 8000 and 8765 of its own host. The browser is told to find them on these two,
// so that the tests run beside a started app, and with another TEST_PORT beside each other.
const port = Number(process.env.TEST_PORT ?? 18000)
const socketPort = port + 765

export default defineConfig({
  testDir: 'e2e',
  testMatch: '**/*.test.ts',
  outputDir: 'test-results',
  fullyParallel: true,
  workers: process.env.CI ? 4 : '50%',
  retries: process.env.CI ? 1 : 0,
  timeout: 45_000,
  expect: { timeout: 10_000 },
  reporter: [['list']],
  use: {
    baseURL: 'http://localhost:8000',
    viewport: { width: 390, height: 844 },
    hasTouch: true,
    isMobile: true,
    locale: 'zh-CN',
    trace: 'retain-on-failure',
    launchOptions: {
      executablePath: findChromium(),
      args: [
        // The camera sees the label of an equipment.
        '--use-fake-ui-for-media-stream',
        '--use-fake-device-for-media-stream',
        `--use-file-for-fake-video-capture=${filmOf('EQ-0001')}`,
        `--host-resolver-rules=MAP localhost:8000 127.0.0.1:${port}, MAP localhost:8765 127.0.0.1:${socketPort}`,
      ],
    },
  },
  webServer: {
    command: `npx tsx demo/main.ts --port ${port} --ws-port ${socketPort} --push 0`,
    url: `http://127.0.0.1:${port}/docs`,
    reuseExistingServer: false,
    timeout: 30_000,
  },
})
