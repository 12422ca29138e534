import { fileURLToPath } from 'node:url'
import { VantResolver } from '@vant/auto-import-resolver'
import vue from '@vitejs/plugin-vue'
import Icons from 'unplugin-icons/vite'
import Components from 'unplugin-vue-components/vite'
import { defineConfig } from 'vitest/config'

const everywhere = {
  env: { TZ: 'Asia/Shanghai' },
  // A busy machine may take that long for what is polled.
  expect: { poll: { timeout: 20_000 } },
}

export default defineConfig({
  test: {
    projects: [
      {
        test: {
          name: 'service',
          include: ['contract/src/**/*.test.ts', 'service/src/**/*.test.ts', 'scripts/*.test.mjs'],
          globalSetup: './service/src/platform/testing-server.ts',
          isolate: false,
          // Passwords are slow to hash on a busy machine.
          testTimeout: 60_000,
          ...everywhere,
        },
      },
      {
        plugins: [vue(), Components({ dirs: [], resolvers: [VantResolver()], dts: false }), Icons({ compiler: 'vue3' })],
        resolve: { alias: { '@': fileURLToPath(new URL('app/src', import.meta.url)) } },
        test: {
          name: 'app',
          isolate: false,
          // The first test of a file may wait for half the app to be read.
          testTimeout: 60_000,
          include: ['app/src/**/*.test.ts'],
          setupFiles: './app/src/platform/testing-setup.ts',
          environment: 'happy-dom',
          ...everywhere,
          server: { deps: { inline: ['vant'] } },
        },
      },
      {
        test: {
          name: 'journeys',
          include: ['journeys/**/*.test.ts'],
          globalSetup: './journeys/setup.ts',
          testTimeout: 120_000,
          hookTimeout: 60_000,
          ...everywhere,
        },
      },
    ],
  },
})
