export const modelNameKeywords = ['{target}', '{version}', '{date}'] as const;

/** What a person wants new models called. Empty where they have no wish. */
export const formatModelName = (
  format: string,
  { target, version }: Readonly<Record<'target' | 'version', string>>,
): string => {
  const values = { '{target}': target, '{version}': version, '{date}': new Date().toLocaleDateString('sv') };
  return modelNameKeywords.reduce((name, keyword) => name.replaceAll(keyword, () => values[keyword]), format).trim();
};
