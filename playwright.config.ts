import { defineConfig } from '@playwright/test'
import { findChromium } from './scripts/setup.mjs'

// Each test has a server of its own: see `e2e/session.ts`.
export default defineConfig({
  testDir: 'e2e',
  testMatch: '**/*.test.ts',
  globalSetup: './e2e/build.ts',
  outputDir: 'test-results',
  fullyParallel: true,
  workers: process.env.CI ? 4 : '50%',
  retries: process.env.CI ? 1 : 0,
  // A busy machine is no fault.
  timeout: 120_000,
  expect: { timeout: 30_000 },
  reporter: [['list']],
  use: {
    baseURL: 'http://localhost:8000',
    viewport: { width: 390, height: 844 },
    hasTouch: true,
    isMobile: true,
    locale: 'zh-CN',
    // Recorded all the time it takes as long as the tests. To see what went on: npm run e2e -- --trace on
    trace: 'on-first-retry',
    screenshot: 'only-on-failure',
    // What it keeps of the app costs a phone's start a second; requests that it passes on can't be answered by a test.
    serviceWorkers: 'block',
    launchOptions: { executablePath: findChromium() },
  },
})
