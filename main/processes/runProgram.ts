import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

/** Runs a program of the system and waits for its end. On Windows, no terminal window opens. */
export const runProgram = (program: string, words: readonly string[]) =>
  promisify(execFile)(program, words, { windowsHide: true });
