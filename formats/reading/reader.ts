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
 * Makes parts of a model of one file. It knows neither store nor dialog, and runs in a worker that a cancel ends.
 * A file that it can't use ends it with `createReadFailure`; whatever else it throws is a bug.
 */
export type Reader = (request: ReadRequest) => Promise<ReadResult>;

export interface ReadRequest extends PartsRequest {
  readonly file: SourceFile;
  /** The reader of the target's plugin, which only a worker has. */
  readonly readByPlugin?: Reader;
  /** With `options.combine`: the other files, which give one entity together with `file`. */
  readonly combined?: readonly SourceFile[];
}

/** What it takes to make parts of a model, of a file or of what a server says. */
export interface PartsRequest {
  readonly target: TargetConfigs;
  /**
   * The model that the parts will join. It always has `definitions.id`; it has its entities, views and definitions
   * only for the formats that say `looksAtModel`.
   */
  readonly model: Model;
  /** What the files before this one in the same import gave. */
  readonly earlier: readonly ModelParts[];
  readonly options: ReadOptions;
  /** A line for the person who waits: "read 20000 lines". Cheap enough to be called often. */
  readonly report: (progress: string) => void;
  /** Asks the person, and waits. Where nobody is there to ask, the question's own answer comes back. */
  readonly ask: (question: Question) => Promise<boolean>;
  /** The schema as the target's plugin wants it read, with the name that it gives it. Without a plugin, as it is. */
  readonly adaptSchema?: (named: NamedSchema) => Promise<NamedSchema>;
  /** A question about `items`: after a yes, the person picks those that are meant. Gives their ids. */
  readonly choose?: (question: Question) => Promise<readonly string[]>;
}

export interface NamedSchema {
  readonly name: string;
  readonly schema: Readonly<Record<string, unknown>>;
}

export interface Question {
  readonly title: string;
  /** Markup: whatever comes from the file must be escaped. */
  readonly markup: string;
  /** The words on the two buttons. */
  readonly yes: string;
  readonly no: string;
  readonly unattendedAnswer: boolean;
  readonly items?: readonly { readonly id: string; readonly name: string; readonly detail: string }[];
}

/** What a person or a command chose. Each reader takes what concerns it. */
export interface ReadOptions {
  /** The runner makes definitions of the entities that a reader gives, so few readers need to look. */
  readonly destination?: Destination;
  /** "alphabetical" is the reader's to honour: columns of tables keep their order. */
  readonly fieldOrder?: 'field' | 'alphabetical';
  /** Nested objects become entities of their own. */
  readonly normalization?: boolean;
  /** With normalization: an object of one place shares the key of what holds it. */
  readonly invertsDocuments?: boolean;
  /** SQL: a key of the dialect table. */
  readonly dialect?: string;
  /** JSON and YAML: the person says that it is a schema, whether or not it has `$schema`. */
  readonly isSchema?: boolean;
  /** JSON: one document a line. */
  readonly ndjson?: boolean;
  /** JSON and YAML: the documents of all files give one entity. */
  readonly combine?: boolean;
  /** Databases: keys that look like data become pattern fields, where nobody can be asked. */
  readonly detectPattern?: boolean;
  /** The person's options under `reverseEngineering`: sampling, pattern fields. */
  readonly settings?: Readonly<Record<string, unknown>>;
}

export type Destination = 'entity' | 'model_definition';

export interface ReadResult {
  readonly parts: ModelParts;
  readonly warnings?: readonly ReadWarning[];
  /** What lineage calls the file, where the format leaves a choice. */
  readonly content?: 'document' | 'schema';
  /** Entities among documents that a schema describes all the same: it says what they may be, and not only are. */
  readonly describedIds?: readonly Id[];
  /** For the container of its entities, where the file has a better name than theirs. */
  readonly containerName?: string | undefined;
  /** The names of choices of which only the first subschema was kept. The person is asked whether to go on. */
  readonly reducedChoices?: readonly string[];
  /** The names of the entities of other files that it refers to: those files come in before it. */
  readonly references?: readonly string[];
  /** By their ids, where those of its entities' definitions stand that are copies from other files: "/a.json#/b". */
  readonly origins?: Readonly<Record<Id, string>>;
  /** The file is a saved model. The person is asked whether it was meant as data. */
  readonly isModelFile?: boolean;
}

/**
 * Finished items of the target, with new ids and with their names as the file has them.
 *
 * The runner does the rest: the destination container and its keys, `collectionIds`, naming conventions, conflicts,
 * the marks that relationships leave on fields, `definitionRefs`, the table of names, lineage and boxes.
 */
export interface ModelParts {
  /** Only those that the file names. Entities and views point to them with `bucketId`, or have none. */
  readonly buckets?: readonly Container[];
  readonly collections?: readonly Entity[];
  readonly views?: readonly View[];
  /** Their ends may also lie in `model` or in `earlier`. */
  readonly relationships?: readonly RelationshipRecord[];
  readonly graphConnections?: readonly GraphConnection[];
  /** They get a layout, in which their entities are arranged. */
  readonly diagramViews?: readonly DiagramView[];
  /** Model definitions. A reference to one has the `refIdPath` `[model.id, model.definitions.id, its id]`. */
  readonly definitions?: readonly Definition[];
  /** Properties of the model itself. Lists (users, tablespaces) join those that it has, by name. */
  readonly modelProperties?: Readonly<Record<string, unknown>>;
  /** Ids are not new: a later state of the same file has them again, and so the model may have them already. */
  readonly hasLastingIds?: true;
  /** For the readers of the files that follow: they join those whose entity they bring. */
  readonly openReferences?: readonly OpenReference[];
}

/** A field that points to an entity which no file has brought so far. */
export interface OpenReference {
  readonly entityName: string;
  readonly path: IdPath;
}

/** Something in the file that didn't arrive as it stands there. All are named in the log. */
export interface ReadWarning {
  readonly message: string;
  readonly place?: Place;
  /** What was left out for it, in the singular: "statement", "line", "foreign key". The result counts by it. */
  readonly skipped?: string;
  /** How many of them, where one warning stands for many. */
  readonly count?: number;
  /** What they are called. The result names them beside their kind, so the message adds nothing to it. */
  readonly names?: readonly string[];
  /** What came otherwise than the file has it, since keys and indexes need it: "orders.id (now bigint)". */
  readonly changed?: readonly string[];
  /** The reference that led nowhere. The import may yet find it in another file. */
  readonly $ref?: string | undefined;
  /** The entity that it misses. Where another file of the import brings that, there is nothing to warn of. */
  readonly missingEntity?: string;
  /** Of an entity or view that is still there, though it wasn't given: one of the model stays, whatever gives way. */
  readonly unreadName?: string;
  /** The name of a feature that the application lacks: people may ask its makers for it. */
  readonly feature?: string;
}
