import { createContext, Script } from 'node:vm';

/** What the work gives. Nothing when it takes longer: it is cut off wherever it is, also inside of a pattern's search. */
export const runWithin = <Result extends object>(milliseconds: number, work: () => Result): Result | undefined => {
  try {
    return call.runInContext(Object.assign(context, { work }), { timeout: milliseconds }) as Result;
  } catch (error) {
    if ((error as NodeJS.ErrnoException | null)?.code === 'ERR_SCRIPT_EXECUTION_TIMEOUT') return undefined;
    throw error;
  }
};

// Only for its clock: the context isolates nothing.
const context = createContext();
const call = new Script('work()');
