import type { TargetConfigs } from '../../config/target.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';

/** A file that definitions are taken from. A JSON Schema is a model with a single entity. */
export interface ExternalModel {
  readonly filePath: string;
  readonly typeOfJson: 'quorvelanSchema' | 'targetSchema' | 'jsonSchema';
  readonly jsonData: Model;
  /** The target whose types the fields have. */
  readonly target: TargetConfigs;
  /** For a JSON Schema: the item that the whole file describes. */
  readonly root?: TreeItem;
  /** For a JSON Schema: the keyword that its draft has for the definitions. */
  readonly definitionsKeyword?: string;
  /** For a JSON Schema: the files that it refers to and that aren't there. */
  readonly missedFilePaths?: readonly string[];
  /** For a JSON Schema: the same with one of its definitions as the entity, whose fields may be columns then. */
  readonly readAsEntity?: (fieldRelativePath: string) => ExternalModel | undefined;
}

/** All files that were read for the definitions of a model. */
export interface ExternalFiles {
  /** The models by the paths under which they were read. */
  readonly models: ReadonlyMap<string, ExternalModel>;
  /** The reasons why other files couldn't be read, by their paths. */
  readonly failures: ReadonlyMap<string, string>;
}
