/** What a text says as JSON, and nothing where it isn't JSON. */
export const tryParseJson = (text: string): unknown => {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
};

/** What a text says as JSON. A text that isn't JSON, and what is no text, stays as it is. */
export const parseJsonText = (value: unknown): unknown => {
  const parsed = typeof value === 'string' ? tryParseJson(value) : undefined;
  return parsed === undefined ? value : parsed;
};
