import { randomInt } from 'node:crypto';
import { isInDevelopment, isInTestEnvironment } from '../environment.ts';

/** While the application is developed, each worker takes a debugger; `RANDOM_PROCESS_PORT` keeps several apart. */
export const debuggerArguments = (environment: NodeJS.ProcessEnv = process.env): readonly string[] => {
  if (!isInDevelopment(environment) || isInTestEnvironment(environment)) return [];
  return [`--inspect=${environment['RANDOM_PROCESS_PORT'] ? 58_000 + randomInt(100, 1000) : 5858}`];
};
