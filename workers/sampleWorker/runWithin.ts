import { createContext, Script } from 'node:vm';

/**
 * Runs the work, and returns its result. Nothing if it takes longer: then it is stopped wherever it is, even inside of
 * a regular expression.
 */
export const runWithin = <Result extends object>(milliseconds: number, work: () => Result): Result | undefined => {
  try {
    return call.runInContext(Object.assign(context, { work }), { timeout: milliseconds }) as Result;
  } catch (error) {
    if ((error as NodeJS.ErrnoException | null)?.code === 'ERR_SCRIPT_EXECUTION_TIMEOUT') return undefined;
    throw error;
  }
};

// The context is only needed for its time limit. It isolates nothing.
const context = createContext();
const call = new Script('work()');
