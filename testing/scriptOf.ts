import { joinParts, writeScript, type ScriptRequest, type ScriptSubject } from '../formats/scripts/writeScript.ts';

/** A script as it would stand in a file. */
export const scriptOf = async (request: ScriptRequest, subject: ScriptSubject = { level: 'model' }): Promise<string> =>
  joinParts(await writeScript(request, subject));
