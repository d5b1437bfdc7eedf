import { join } from 'node:path';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';

const isEntry = (id: string): boolean => /[/\\]ui[/\\](index\.html|app[/\\]page\.tsx)/.test(id);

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
    rolldownOptions: {
      output: {
        // The names of operations stand in the history and in error reports.
        keepNames: true,
        // All that the window starts with is one file, not 170 requests. The entry stays apart: it waits for files that
        // are loaded later, which would wait for it in turn.
        codeSplitting: { groups: [{ name: 'window', tags: ['$initial'], test: (id) => !isEntry(id) }] },
      },
    },
  },
});
