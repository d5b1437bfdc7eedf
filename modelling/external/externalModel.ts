import type { Entity } from '../../model/entity.ts';
import type { Definition } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';

/** What a file that a model refers to turned out to be. A JSON Schema becomes a single entity. */
export type ExternalContent =
  | { readonly typeOfJson: 'quorvelanSchema' | 'targetSchema'; readonly jsonData: Model }
  | { readonly typeOfJson: 'jsonSchema'; readonly jsonData: Entity };

export type ExternalModel = ExternalContent & {
  readonly filePath: string;
  /** As the definitions that come from the file name it. */
  readonly link: string;
};

/** Where the paths of definitions begin. */
export interface ModelFolders {
  /** The path of the file that names them; empty while there is none. */
  readonly currentModelPath: string;
  readonly defaultModelPath: string;
}

/** The path under which the file of a definition is read. */
export type GetPathToFile = (definition: Pick<Definition, 'link' | 'kind'>, folders: ModelFolders) => string;

/** All that the reading of linked files needs from outside. */
export interface ExternalFiles {
  readonly getPathToFile: GetPathToFile;
  /** The file's text, or what the text says. Empty when there is nothing. */
  readonly getModelContentByPath: (path: string, kind: string | undefined) => Promise<unknown>;
  readonly getModelOfExternalData: (text: string, model: Model) => Promise<ExternalContent | undefined>;
  /** Hears of files that could not be read. All others are there nevertheless. */
  readonly onFailure: (title: string, error: unknown) => void;
}
