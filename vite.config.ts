import { join } from 'node:path';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';

export default defineConfig({
  root: join(import.meta.dirname, 'ui'),
  plugins: [react()],
  resolve: {
    // In a page the layout engine runs in a worker.
    alias: { './layeredEngine.ts': join(import.meta.dirname, 'ui/diagram/page/layeredEngine.tsx') },
  },
  build: {
    emptyOutDir: true,
    target: 'chrome123',
    sourcemap: true,
    chunkSizeWarningLimit: 5000,
    // The names of operations stand in the history and in error reports.
    rolldownOptions: { output: { keepNames: true } },
  },
});
