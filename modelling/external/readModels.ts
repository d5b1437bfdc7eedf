import type { Definition } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import type { ExternalFiles, ExternalModel, ModelFolders } from './externalModel.ts';

interface Reading extends ModelFolders {
  readonly files: ExternalFiles;
  /** The model that refers to the files. */
  readonly model: Model;
}

/** The models of all files that definitions come from. Each file is read once; one that can't be read is left out. */
export const readModelsByExternalDefinitions = async ({
  externalDefinitions = [],
  ...reading
}: Reading & { readonly externalDefinitions?: readonly Definition[] }): Promise<readonly ExternalModel[]> => {
  const byLink = new Map(externalDefinitions.toReversed().map((definition) => [definition.link, definition]));
  const firstOfEach = externalDefinitions.filter((definition) => byLink.get(definition.link) === definition);
  const models = await Promise.all(firstOfEach.map((definition) => readModel(definition, reading)));

  return models.filter((model) => model !== undefined);
};

/** The files that models refer to, those that these refer to, and so on. A file that is among the given isn't read. */
export const readExternalModelsRecursively = async ({
  externalModels,
  ...reading
}: Omit<Reading, 'currentModelPath'> & {
  readonly externalModels: readonly ExternalModel[];
}): Promise<readonly ExternalModel[]> => {
  const known = new Set(externalModels.map(({ filePath }) => filePath));
  const found: ExternalModel[] = [];
  let latest = externalModels;
  while (latest.length > 0) {
    const read = await Promise.all(
      latest.map(({ jsonData, filePath: currentModelPath }) => {
        const { externalDefinitions } = jsonData as Partial<Model>;
        const unread = (externalDefinitions?.properties ?? []).filter(
          (definition) => !known.has(reading.files.getPathToFile(definition, { ...reading, currentModelPath })),
        );
        return readModelsByExternalDefinitions({ ...reading, currentModelPath, externalDefinitions: unread });
      }),
    );
    latest = read.flat().filter(({ filePath }) => !known.has(filePath) && known.add(filePath));
    found.push(...latest);
  }

  return found;
};

const readModel = async (definition: Definition, reading: Reading): Promise<ExternalModel | undefined> => {
  const { files, model } = reading;
  const { link = '', kind } = definition;
  const filePath = files.getPathToFile(definition, reading);
  try {
    const content = await files.getModelContentByPath(filePath, kind);
    if (!content) return undefined;

    const text = typeof content === 'string' ? content : JSON.stringify(content);
    const read = await files.getModelOfExternalData(text, model);
    return read && { ...read, filePath, link };
  } catch (error) {
    files.onFailure('Error during the updating external definitions', error);
    return undefined;
  }
};
