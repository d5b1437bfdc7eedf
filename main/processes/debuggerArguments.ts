import { randomInt } from 'node:crypto';
import { isInDevelopment, isInTestEnvironment } from '../environment.ts';

/**
 * During development, a debugger can be attached to each worker: at the first free port from 5858 on, or at any port with
 * `RANDOM_PROCESS_PORT`.
 */
export const debuggerArguments = (environment: NodeJS.ProcessEnv = process.env): readonly string[] => {
  if (!isInDevelopment(environment) || isInTestEnvironment(environment)) return [];
  return environment['RANDOM_PROCESS_PORT']
    ? [`--inspect=${58_000 + randomInt(100, 1000)}`]
    : [`--import=${import.meta.resolve('./openDebugger.ts')}`];
};
