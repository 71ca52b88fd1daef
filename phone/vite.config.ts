import { fileURLToPath } from 'node:url';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import { clientSettings } from '../scripts/build.js';

/** The client as it lies in the phone app. It begins with what the phone can do, and knows its server's address. */
export default defineConfig({
  root: fileURLToPath(new URL('..', import.meta.url)),
  plugins: [
    react(),
    {
      name: 'phone-app',
      transformIndexHtml: {
        order: 'pre',
        handler: (page) => page.replace('/src/app/client.tsx', '/phone/main.ts'),
      },
    },
  ],
  envPrefix: [...clientSettings, 'SERVER_URL'],
  build: { outDir: 'phone/www', emptyOutDir: true, chunkSizeWarningLimit: 3000 },
});
