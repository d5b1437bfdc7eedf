import type { TargetConfigs } from '../../config/target.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';

/** A file that definitions are taken from. A JSON Schema is a model with a single entity. */
export interface ExternalModel {
  readonly filePath: string;
  readonly typeOfJson: 'quorvelanSchema' | 'targetSchema' | 'jsonSchema';
  readonly jsonData: Model;
  /** Whose types its fields have. */
  readonly target: TargetConfigs;
  /** Of a JSON Schema: what the whole file describes. */
  readonly root?: TreeItem;
  /** Of a JSON Schema: what its draft calls the definitions. */
  readonly definitionsKeyword?: string;
  /** Of a JSON Schema: the files that it names, and that aren't there. */
  readonly missedFilePaths?: readonly string[];
}

/** All files that one look at the definitions of a model has come across. */
export interface ExternalFiles {
  /** By the path under which they were read. */
  readonly models: ReadonlyMap<string, ExternalModel>;
  /** Why the others aren't there, by their paths. */
  readonly failures: ReadonlyMap<string, string>;
}
