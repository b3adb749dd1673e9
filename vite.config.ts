import { defineConfig } from 'vite';
import { templates } from './build/templates-plugin.ts';

export default defineConfig({
  plugins: [templates()],
});
