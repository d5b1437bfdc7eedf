/*
 * Pairs the shared options for cloud sources with `importCloud`, which is loaded when the command
 * runs.
 */
import { cloudOptions } from '../cloudOptions.ts';
import { defineCommand } from '../defineCommand.ts';

export const command = defineCommand({
  description: 'Reverse-engineers files of a cloud storage, or schemas of a registry, into a model.',
  options: cloudOptions,
  run: async (run) => (await import('../importCloud.ts')).importCloud(run),
});
