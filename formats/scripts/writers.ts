import type { ScriptKind } from '../../config/registry/scriptKind.ts';
import type { ScriptWriter } from './writer.ts';

/**
 * The writer of each kind of script, by the key that the kind has in `config/registry/scriptKinds.ts`; and of each
 * format that a plugin leaves to the application, by its keyword. Each is loaded when it is first needed.
 */
export const writers: Readonly<Record<string, (kind: ScriptKind) => Promise<ScriptWriter>>> = {
  // 'Mongoose Schema': async () => (await import('../mongoose/writeMongoose.ts')).mongooseWriter,
};
