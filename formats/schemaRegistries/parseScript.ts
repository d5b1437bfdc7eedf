/*
 * Splits a script into requests and turns each into a path, a subject and a body for one registry.
 * The patterns are tried in order, and the first that matches anything is used for the whole
 * script. Each path is then unescaped and checked, and the registry's entry in `variants` picks
 * the subject from its steps and shapes the body. Any failure throws, so a caller gets either all
 * entries or none.
 */
import { tryParseJson } from '../../common/parseJson.ts';
import { withoutEscapes } from '../../common/withoutEscapes.ts';
import type { RegistryKeyword } from '../../config/connections/cloudConnections.ts';
import type { ScriptFormat } from '../../config/registry/scriptKind.ts';
import { isRecord } from '../../model/objects.ts';

/** A schema of a script, as its registry expects it. */
export interface ScriptEntry {
  /** The path without its first slash. */
  readonly queryPath: string;
  readonly subject: string;
  readonly body: Readonly<Record<string, unknown>>;
}

/** Reads all requests of a script. It fails before the first one is sent. */
export const parseScript = (
  registry: RegistryKeyword,
  given: string,
  format: Partial<ScriptFormat> = {},
): readonly ScriptEntry[] => {
  // In a pattern, `.` and `$` stop before a carriage return, so the `\n` after them would not
  // match with Windows line breaks.
  const script = given.replaceAll('\r\n', '\n');
  const blocks = listPatterns(registry, format)
    .map((pattern) => [...script.matchAll(new RegExp(pattern, 'gm'))])
    .find(({ length }) => length > 0);
  // Counts both methods, whichever one the registry takes, so a request with the wrong method also
  // makes the script fail.
  const requestCount = script.match(/^(PUT|POST) \//gm)?.length ?? 0;
  if (!blocks || blocks.length < requestCount)
    throw new Error('The script has no requests that this registry takes, or one without a body.');

  const { getSubject, toBody } = variants[registry];
  return blocks.map(([, line = '', text = '']) => {
    const queryPath = line.trim();
    // Splitting comes before unescaping, so that an escaped slash stays within its name.
    const steps = (queryPath.split('?')[0] ?? '').split('/').map(withoutEscapes);
    // Names come from the model, and dots in an address would lead to another place.
    if (steps.some((step) => /^\.{0,2}$/.test(step)))
      throw new Error(`A name is missing in "/${queryPath}". Give one to the entity, its container and its topic.`);

    return { queryPath, subject: getSubject(steps), body: toBody(parseBody(text), text, format) };
  });
};

const listPatterns = (registry: RegistryKeyword, format: Partial<ScriptFormat>): readonly string[] => {
  const { targetScriptRegexp, defaultTargetScriptRegexp } = format;
  const method = registry === 'azureSchemaRegistry' ? 'PUT' : 'POST';
  // The body ends at the first `}` that begins a line, so the closing braces of nested objects
  // must be indented.
  const indented = String.raw`^${method} \/(.*)$\n(^\{[\s\S]*?^\})`;
  if (registry === 'confluentSchemaRegistry') return [targetScriptRegexp ?? indented];

  return targetScriptRegexp
    ? [defaultTargetScriptRegexp ?? indented, targetScriptRegexp]
    : [indented, String.raw`^${method} \/(.*)\n(\{[\s\S]*?}$)`];
};

type Body = ScriptEntry['body'];

interface Variant {
  readonly getSubject: (steps: readonly string[]) => string;
  readonly toBody: (parsed: Body | undefined, text: string, format: Partial<ScriptFormat>) => Body;
}

const variants: Readonly<Record<RegistryKeyword, Variant>> = {
  confluentSchemaRegistry: {
    getSubject: ([, subject = '']) => subject,
    toBody: (parsed, text, { confluentSchemaType }) => {
      // Text that is no JSON object is taken as the schema itself. Otherwise a nested schema
      // becomes text: `{"schema": {}}` turns into `{"schema": "{}"}`.
      if (!parsed) return { schema: text, schemaType: confluentSchemaType };
      return typeof parsed['schema'] === 'object' ? { ...parsed, schema: JSON.stringify(parsed['schema']) } : parsed;
    },
  },
  azureSchemaRegistry: {
    getSubject: (steps) => steps.at(-1) ?? '',
    toBody: (parsed) => {
      if (!parsed) throw new Error('A schema of the script is no JSON.');
      return parsed;
    },
  },
  pulsarSchemaRegistry: {
    // `persistent/n/a/schema` gives `n/a`.
    getSubject: (steps) => steps.slice(1, 3).join('/'),
    toBody: (parsed, text, { pulsarSchemaType }) => parsed ?? { type: pulsarSchemaType, data: text, properties: {} },
  },
};

const parseBody = (text: string): Body | undefined => {
  const parsed = tryParseJson(text);
  return isRecord(parsed) ? parsed : undefined;
};
