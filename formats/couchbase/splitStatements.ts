const pieces = /"(?:[^"\\]|\\.)*"|'(?:[^'\\]|\\.)*'|`(?:[^`\\]|\\.)*`|\/\*.*?\*\/|--[^\n]*|[^"'`/;-]+|./gs;

/**
 * Splits a script, since the server takes one statement at a time. Comments are removed. Within a text or a name,
 * nothing is a comment or an end.
 */
export const splitStatements = (script: string): readonly string[] => {
  const statements: string[][] = [[]];
  for (const [piece] of script.matchAll(pieces)) {
    if (piece === ';') statements.push([]);
    else statements.at(-1)?.push(/^(\/\*|--)/.test(piece) ? ' ' : piece);
  }
  return statements.map((parts) => parts.join('').trim()).filter(Boolean);
};
