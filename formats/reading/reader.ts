import type { TargetConfigs } from '../../config/target.ts';
import type { Container } from '../../model/container.ts';
import type { DiagramView } from '../../model/diagramView.ts';
import type { Entity } from '../../model/entity.ts';
import type { Definition } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import type { GraphConnection, RelationshipRecord } from '../../model/relationship.ts';
import type { View } from '../../model/view.ts';
import type { Place } from './readFailure.ts';
import type { SourceFile } from './sourceFile.ts';

/**
 * Reads one file into parts of a model. It uses neither store nor dialogs, and runs in a worker that can be cancelled.
 * If a file can't be used, it throws `createReadFailure`; every other error is a bug.
 */
export type Reader = (request: ReadRequest) => Promise<ReadResult>;

export interface ReadRequest extends PartsRequest {
  readonly file: SourceFile;
  /** The reader of the target's plugin. Only workers have it. */
  readonly readByPlugin?: Reader;
  /** The other files for `options.combine`, which give one entity together with `file`. */
  readonly combined?: readonly SourceFile[];
  /** All files of the import, in which a schema may find the types that it lacks. The same list for each. */
  readonly openAll?: () => Promise<readonly SourceFile[]>;
}

/** What is needed to create parts of a model, from a file or from a server. */
export interface PartsRequest {
  readonly target: TargetConfigs;
  /**
   * The model that the parts will be added to. It always has `definitions.id`, but its entities, views and definitions
   * only for formats with `looksAtModel`.
   */
  readonly model: Model;
  /** The parts of earlier files in the same import. */
  readonly earlier: readonly ModelParts[];
  readonly options: ReadOptions;
  /** Shows progress: "read 20000 lines". It is cheap enough to be called often. */
  readonly report: (progress: string) => void;
  /** Asks the person, and waits. If nobody can be asked, the question's default answer is returned. */
  readonly ask: (question: Question) => Promise<boolean>;
  /** Lets the target's plugin change the schema and its name. Without a plugin, they stay as they are. */
  readonly adaptSchema?: (named: NamedSchema) => Promise<NamedSchema>;
  /** Asks a question about `items`. After a yes, the person picks some of them. Returns their ids. */
  readonly choose?: (question: Question) => Promise<readonly string[]>;
}

export interface NamedSchema {
  readonly name: string;
  readonly schema: Readonly<Record<string, unknown>>;
}

export interface Question {
  readonly title: string;
  /** Markup, so text from the file must be escaped. */
  readonly markup: string;
  /** The texts of the two buttons. */
  readonly yes: string;
  readonly no: string;
  readonly unattendedAnswer: boolean;
  readonly items?: readonly { readonly id: string; readonly name: string; readonly detail: string }[];
}

/** Options that a person or a command has chosen. Each reader uses those that concern it. */
export interface ReadOptions {
  /** The runner turns entities into definitions, so few readers need this. */
  readonly destination?: Destination;
  /** Readers have to apply "alphabetical" themselves, since columns of tables keep their order. */
  readonly fieldOrder?: 'field' | 'alphabetical';
  /** Whether nested objects become entities of their own. */
  readonly normalization?: boolean;
  /** With normalization: whether an object that occurs once shares the key of its parent. */
  readonly invertsDocuments?: boolean;
  /** For SQL: a key of the dialect table. */
  readonly dialect?: string;
  /** For JSON and YAML: the person says that it is a schema, whether or not it has `$schema`. */
  readonly isSchema?: boolean;
  /** For JSON: whether there is one document per line. */
  readonly ndjson?: boolean;
  /** For JSON and YAML: whether the documents of all files give one entity. */
  readonly combine?: boolean;
  /** For databases: whether keys that look like data become pattern fields if nobody can be asked. */
  readonly detectPattern?: boolean;
  /** The person's settings for `reverseEngineering`: sampling, pattern fields. */
  readonly settings?: Readonly<Record<string, unknown>>;
}

export type Destination = 'entity' | 'model_definition';

export interface ReadResult {
  readonly parts: ModelParts;
  /** What the model itself says in the format of the file, as it would be read. */
  readonly ownWords?: ModelParts;
  /** The key of the SQL dialect. */
  readonly dialect?: string;
  /** Whether the application has written the script, and no server. */
  readonly isWritten?: boolean;
  readonly warnings?: readonly ReadWarning[];
  /** Some of the values that documents have, by the ids of the fields or of their alternatives. */
  readonly valuesFound?: Readonly<Record<Id, readonly unknown[]>>;
  /** The content for lineage, if the format allows both. */
  readonly content?: 'document' | 'schema';
  /** Whether a schema names the target's own types, and not those of JSON. */
  readonly namesOwnTypes?: boolean;
  /** Entities among documents that a schema describes: it says what their fields may be, not only what they are. */
  readonly describedIds?: readonly Id[];
  /** Entities of other files, to which this one adds something. */
  readonly extendedIds?: readonly Id[];
  /** A name for the container, if the file has a better one than those of its entities. */
  readonly containerName?: string | undefined;
  /** The names of choices of which only the first subschema was kept. The person is asked whether to continue. */
  readonly reducedChoices?: readonly string[];
  /** The names of entities in other files that it refers to: those files are added before it. */
  readonly references?: readonly string[];
  /** The origins of definitions that were copied from other files, by their ids: "/a.json#/b". */
  readonly origins?: Readonly<Record<Id, string>>;
  /** The format, if there are several and nobody has chosen one: "PostgreSQL". */
  readonly readAs?: string;
  /** Whether the file is a saved model. The person is asked whether it is meant as data. */
  readonly isModelFile?: boolean;
}

/**
 * Complete items of the target, with new ids and with their names in the file.
 *
 * The runner does the rest: the destination container and its keys, `collectionIds`, naming conventions, conflicts, the
 * links of relationships on fields, `definitionRefs`, the table of names, lineage and boxes.
 */
export interface ModelParts {
  /** Only containers that the file names. Entities and views refer to them by `bucketId`, or have none. */
  readonly buckets?: readonly Container[];
  readonly collections?: readonly Entity[];
  readonly views?: readonly View[];
  /** Entities of the model that the file changes, as a migration does, with all that they have then. */
  readonly altered?: readonly Entity[];
  /** What it renames of the model, whatever people call that, and wherever they have it. */
  readonly renamed?: readonly Renamed[];
  /** Tables, views and relationships of the model that it drops. */
  readonly droppedIds?: readonly Id[];
  /** Their ends may also be in `model` or in `earlier`. */
  readonly relationships?: readonly RelationshipRecord[];
  readonly graphConnections?: readonly GraphConnection[];
  /** They get a layout with their entities arranged. */
  readonly diagramViews?: readonly DiagramView[];
  /** Definitions of the model. A reference to one has the `refIdPath` `[model.id, model.definitions.id, its id]`. */
  readonly definitions?: readonly Definition[];
  /** Properties of the model itself. Lists (users, tablespaces) are merged with its own, by name. */
  readonly modelProperties?: Readonly<Record<string, unknown>>;
  /** Set if the ids stay the same in later versions of the file, so that the model may have them already. */
  readonly hasLastingIds?: true;
  /**
   * Set if the fields have their places in the file among their `sources`, of which only the id is missing. Those that
   * have none were made up.
   */
  readonly isTraced?: true;
  /** For the readers of later files, which create these references if they have the entity. */
  readonly openReferences?: readonly OpenReference[];
}

/** A column of a table, or a table itself, which may also be in another schema by now. */
export interface Renamed {
  readonly entityId: Id;
  readonly id: Id;
  readonly before: string;
  readonly after: string;
}

/** A field that refers to an entity which no file has contained so far. */
export interface OpenReference {
  readonly entityName: string;
  readonly path: IdPath;
}

/** Something in the file that is missing or different in the result. All warnings are logged. */
export interface ReadWarning {
  readonly message: string;
  readonly place?: Place;
  /** The kind of what was left out, in the singular: "statement", "line", "foreign key". The result counts these. */
  readonly skipped?: string;
  /** How many there are, if one warning stands for several. */
  readonly count?: number;
  /** The names of what was left out. The result lists them with their kind, so it doesn't need the message. */
  readonly names?: readonly string[];
  /** Parts that differ from the file because keys and indexes require it: "orders.id (now bigint)". */
  readonly changed?: readonly string[];
  /** A reference without a target. The import may still find it in another file. */
  readonly $ref?: string | undefined;
  /** The missing entity. If another file of the import contains it, the warning is dropped. */
  readonly missingEntity?: string;
  /**
   * The name of an entity or view that exists but couldn't be read. The model's own one stays, even if others are
   * replaced.
   */
  readonly unreadName?: string;
  /** Whether the file ends here in the middle of something, so that it lacks more than this. */
  readonly breaksOff?: boolean;
  /** The name of a feature that the application lacks, which people may ask for. */
  readonly feature?: string;
}
