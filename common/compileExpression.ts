const compiled = new Map<string, RegExp | undefined>();

/**
 * An expression that came from a plugin, a model or a person, or nothing when it can't be read: a faulty one must not
 * take down what it was meant to check.
 */
export const compileExpression = (source: string): RegExp | undefined => {
  if (!compiled.has(source)) compiled.set(source, compile(source));
  return compiled.get(source);
};

const compile = (source: string): RegExp | undefined => {
  try {
    return new RegExp(source);
  } catch {
    return undefined;
  }
};
