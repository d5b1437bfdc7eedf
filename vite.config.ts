import { join } from 'node:path';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';

export default defineConfig({
  root: join(import.meta.dirname, 'ui'),
  plugins: [react()],
  build: {
    // An open window still loads files of the version that it started with.
    emptyOutDir: false,
    target: 'chrome123',
    sourcemap: true,
    chunkSizeWarningLimit: 5000,
    rolldownOptions: {
      output: {
        // The names of operations stand in the history and in error reports.
        keepNames: true,
        // All that the window starts with is one file, not 170 requests. The entry stays apart with what loads that file:
        // it tells if that fails.
        codeSplitting: {
          groups: [
            { name: 'preload', test: /preload-helper/, priority: 1 },
            { name: 'window', test: /[/\\]ui[/\\]app[/\\]startPage\.tsx$/ },
          ],
        },
      },
    },
  },
});
