import { readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { brotliCompressSync, gzipSync } from 'node:zlib'
import { VantResolver } from '@vant/auto-import-resolver'
import vue from '@vitejs/plugin-vue'
import type { Plugin as PostcssPlugin } from 'postcss'
import Icons from 'unplugin-icons/vite'
import Components from 'unplugin-vue-components/vite'
import { defineConfig, type Plugin } from 'vite'

/** Lengths in "rpx": 750 to the width of the app. The controls' own lengths are meant for a width of 375 px and grow with it too. */
const rpx: PostcssPlugin = {
  postcssPlugin: 'rpx',
  Declaration(declaration) {
    const controls = declaration.prop !== 'src' && declaration.source?.input.file?.includes('/vant/')
    const lengths = controls
      ? declaration.value.replace(/(-?[\d.]+)px/g, (px, length) => (Math.abs(length) > 1 ? `${length * 2}rpx` : px))
      : declaration.value
    if (lengths.includes('rpx')) declaration.value = lengths.replace(/(-?[\d.]+)rpx/g, 'calc($1 * var(--rpx))')
  },
}

/** The controls bring their font along, and name another server that has it too: nobody is to be asked there. */
const ownFonts: PostcssPlugin = {
  postcssPlugin: 'own-fonts',
  Declaration: { src: source => void (source.value = source.value.replace(/,\s*url\(["']?(https?:)?\/\/[^)]*\)\s*format\([^)]*\)/g, '')) },
}

/** Leaves compressed copies beside the files, which the service sends as they are. */
const compress: Plugin = {
  name: 'compress',
  apply: 'build',
  writeBundle({ dir: dist = '' }) {
    for (const name of readdirSync(dist, { recursive: true, encoding: 'utf8' })) {
      const file = join(dist, name)
      if (!/\.(js|css|html|svg|json)$/.test(name) || !statSync(file).isFile()) continue
      const content = readFileSync(file)
      writeFileSync(`${file}.br`, brotliCompressSync(content))
      writeFileSync(`${file}.gz`, gzipSync(content))
    }
  },
}

export default defineConfig({
  root: fileURLToPath(new URL('.', import.meta.url)),
  plugins: [vue(), Components({ dirs: [], resolvers: [VantResolver()], dts: false }), Icons({ compiler: 'vue3' }), compress],
  resolve: { alias: { '@': fileURLToPath(new URL('src', import.meta.url)) } },
  css: { postcss: { plugins: [rpx, ownFonts] } },
  // Discovering it later would reload the page at the first start.
  optimizeDeps: { exclude: ['vant'] },
  build: { target: 'es2020', chunkSizeWarningLimit: 1000 },
  server: {
    proxy: Object.fromEntries(['/api', '/uploads', '/sandbox'].map(path => [path, process.env.SERVICE ?? 'http://127.0.0.1:8080'])),
  },
})
