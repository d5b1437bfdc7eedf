const compiled = new Map<string, RegExp | undefined>();

/**
 * An expression that came from a plugin, a model or a person, or nothing when it can't be read: a faulty one must not
 * take down what it was meant to check. To search with it is for `boundedMatch`.
 */
export const compileExpression = (source: string, flags = ''): RegExp | undefined => {
  const key = `${flags}/${source}`;
  if (!compiled.has(key)) compiled.set(key, compile(source, flags));
  return compiled.get(key);
};

/** An expression of either kind. Some can only be read as Unicode, such as a range of emojis, and others only without. */
export const compileAnyExpression = (source: string): RegExp | undefined =>
  compileExpression(source, 'u') ?? compileExpression(source);

const compile = (source: string, flags: string): RegExp | undefined => {
  try {
    return new RegExp(source, flags);
  } catch {
    return undefined;
  }
};
