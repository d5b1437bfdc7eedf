import { functionsOf } from './writing/vocabulary/functions.ts';

/**
 * Calls PostgreSQL's own functions without quotes, which `pg_dump --quote-all-identifiers` writes: `"now"()`. All that
 * reads, translates or compares an expression looks for their plain names. A table may have the name of a function.
 */
export const withPlainFunctions = (script: string): string => {
  if (!script.includes('"(')) return script;
  return script.replaceAll(quotedCall, (found, _, call?: string) => {
    const name = call?.split('.').at(-1)?.slice(1, -1) ?? '';
    return call && functionsOf.postgres.has(name) ? call.replaceAll('"', '') : found;
  });
};

const name = '"[a-z_][a-z0-9_]*"';
const quotedCall = new RegExp(
  String.raw`'[^']*'|--.*|\/\*[^]*?\*\/|\$(\w*)\$[^]*?\$\1\$|` +
    String.raw`\b(?:references|into|on|table|function|procedure|aggregate)\s+(?:only\s+)?(?:"[^"]*"\.)?"[^"]*"|` +
    String.raw`((?:${name}\.)?${name})(?=\()|"[^"]*"`,
  'gi',
);
