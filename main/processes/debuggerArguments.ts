import { randomInt } from 'node:crypto';
import { isInDevelopment, isInTestEnvironment } from '../environment.ts';

/**
 * During development, a debugger can be attached to each worker. `RANDOM_PROCESS_PORT` avoids conflicts between several
 * instances.
 */
export const debuggerArguments = (environment: NodeJS.ProcessEnv = process.env): readonly string[] => {
  if (!isInDevelopment(environment) || isInTestEnvironment(environment)) return [];
  return [`--inspect=${environment['RANDOM_PROCESS_PORT'] ? 58_000 + randomInt(100, 1000) : 5858}`];
};
