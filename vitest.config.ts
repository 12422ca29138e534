import { defineConfig } from 'vitest/config'

const env = { TZ: 'Asia/Shanghai' }

export default defineConfig({
  test: {
    projects: [
      {
        test: {
          name: 'service',
          include: ['contract/src/**/*.test.ts', 'service/src/**/*.test.ts'],
          globalSetup: './service/src/platform/testing-server.ts',
          env,
        },
      },
    ],
  },
})
