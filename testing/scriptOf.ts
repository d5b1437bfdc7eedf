/*
 * Turns a script request into plain text for tests: the writer is started for the request, writes
 * the subject as parts, and these are joined into one string.
 */
import {
  joinParts,
  startWriting,
  writeSubject,
  type ScriptRequest,
  type ScriptSubject,
} from '../formats/scripts/writeScript.ts';
import type { ScriptPart } from '../formats/writing/writer.ts';

/** Writes a script, as it would be in a file. */
export const scriptOf = async (request: ScriptRequest, subject: ScriptSubject = { level: 'model' }): Promise<string> =>
  joinParts(await writeScript(request, subject));

/**
 * Stops before the joining, for callers that look at the single parts.
 */
export const writeScript = async (request: ScriptRequest, subject: ScriptSubject): Promise<readonly ScriptPart[]> =>
  writeSubject(await startWriting(request), subject);
