/*
 * Takes its options from a shared table, and passes the run to `importInstance`, loaded on demand.
 */
import { defineCommand } from '../defineCommand.ts';
import { instanceOptions } from '../instanceOptions.ts';

export const command = defineCommand({
  description: 'Reverse-engineers a database instance into a model.',
  options: instanceOptions,
  run: async (run) => (await import('../importInstance.ts')).importInstance(run),
});
