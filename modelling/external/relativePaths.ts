interface DefinitionsOfFile {
  readonly definitionsData: readonly { readonly kind?: string }[];
}

/**
 * Definitions as a model can keep them. One without a file can't hold paths that begin at it: then a person says how to
 * write them instead. Nothing comes back when they say nothing.
 */
export const validateExternalDefinitions = async <Entry extends DefinitionsOfFile, Answer>({
  externalDefinitionsData,
  modelPath,
  askForPaths,
  updateLinks,
}: {
  readonly externalDefinitionsData: readonly Entry[];
  readonly modelPath: string | undefined;
  readonly askForPaths: () => Promise<Answer | undefined>;
  readonly updateLinks: (entries: readonly Entry[], answer: Answer) => readonly Entry[];
}): Promise<readonly Entry[] | undefined> => {
  const hasRelativePath = externalDefinitionsData.some(({ definitionsData }) =>
    definitionsData.some(({ kind }) => kind === 'relative'),
  );
  if (!hasRelativePath || modelPath) return externalDefinitionsData;

  const answer = await askForPaths();
  return answer ? updateLinks(externalDefinitionsData, answer) : undefined;
};
