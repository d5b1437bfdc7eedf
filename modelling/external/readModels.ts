import type { Definition } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { isCrossTargetDefinition } from '../references/referenceKinds.ts';
import type { ExternalFiles, ExternalModel } from './externalModel.ts';
import { getPathToFile } from './links.ts';

/**
 * Reads these files, the files that their definitions come from, and so on. Each is read only once, so circles do no
 * harm.
 * @param read returns a sentence for a file that can't be read, and the others are read nevertheless. It has to set a
 * limit, since a server could refer to new addresses endlessly.
 */
export const readExternalModelsRecursively = async (
  filePaths: readonly string[],
  read: (filePath: string) => Promise<ExternalModel | string>,
): Promise<ExternalFiles> => {
  const models = new Map<string, ExternalModel>();
  const failures = new Map<string, string>();
  const wanted = new Set(filePaths);
  // The loop also reaches the files that it adds.
  for (const filePath of wanted) {
    const external = await read(filePath);
    if (typeof external === 'string') {
      failures.set(filePath, external);
      continue;
    }
    models.set(filePath, external);
    for (const definition of listUsedDefinitions(external.jsonData)) wanted.add(getPathInFile(definition, external));
  }
  return { models, failures };
};

export const getPathInFile = (definition: Definition, { filePath }: ExternalModel): string =>
  getPathToFile(definition, { currentModelPath: filePath, defaultModelPath: '' });

/** The copies that a model holds of definitions in other files. Those of polyglot models are updated elsewhere. */
export const listLinkedDefinitions = (model: Model): readonly Definition[] =>
  [
    ...(model.externalDefinitions?.properties ?? []),
    ...(model.vodaravoDefinitions?.properties ?? []).filter((definition) => isCrossTargetDefinition(definition, model)),
  ].filter(({ link }) => typeof link === 'string' && link !== '');

export const listUsedDefinitions = (model: Model): readonly Definition[] =>
  listLinkedDefinitions(model).filter(({ definitionRefs }) => definitionRefs?.length);
