/** Oracle's `WITH FUNCTION f … END; SELECT`: up to the query, or to the first one that has a name. */
export const functionsOfQuery =
  /with\s{1,99}(?:function|procedure)\s[^]*?\bend(?!\s+(?:if|loop|case)\b)(?:\s+[\w$#"]+)?\s*;\s*(?=select\s|[\w$#"]+\s+as\s*\()/iy;

/** The query alone. Its columns don't depend on how its functions are written. */
export const withoutFunctions = (query: string): string => {
  functionsOfQuery.lastIndex = query.search(/\S/);
  if (!functionsOfQuery.test(query)) return query;
  const rest = query.slice(functionsOfQuery.lastIndex);
  return /^select\s/i.test(rest) ? rest : `WITH ${rest}`;
};
