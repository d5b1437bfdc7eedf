import type { Breathe } from '../../common/breathe.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { isBlank } from '../../model/objects.ts';
import type { Statement } from '../../model/sourceDigest.ts';
import { replaceIdsByMap } from '../../model/replaceIds.ts';
import type { NamingConvention } from '../../modelling/names/conventions/namingOptions.ts';
import type { ChooseStrategy } from './conflicts.ts';
import type { Replaced } from './describeReplaced.ts';
import { addDefinitionsToPaths } from '../../modelling/polyglot/addDefinitionsToPaths.ts';
import type { DefinitionUse } from './definitionUses.ts';
import type { OwnWords } from './ownWords.ts';
import type { Pairing } from './pairIds.ts';
import type { ServerListing } from './serverObjects.ts';

/** Facts about a file that a merge needs, beside its parts. */
export interface AboutFile {
  /** Whether it holds documents without a schema. */
  readonly isOfDocuments?: boolean | undefined;
  /** Some of the values that its documents have, by the ids of the fields. */
  readonly valuesFound?: Readonly<Record<Id, readonly unknown[]>> | undefined;
  /** Entities for which there is a schema, although the file holds documents. */
  readonly describedIds?: readonly Id[] | undefined;
  /** Entities of other files, to which it adds something. */
  readonly extendedIds?: readonly Id[] | undefined;
  /** Whether it lists all columns of its tables, with complete types: a size that it doesn't give is none. */
  readonly isOfDatabase?: boolean | undefined;
  /** Whether it is a schema, which tells all rules for its documents. */
  readonly isSchema?: boolean | undefined;
  /** Whether a schema names the target's own types, and not those of JSON. */
  readonly namesOwnTypes?: boolean | undefined;
  /** Whether it tells all fields of its objects, as databases and schemas do. */
  readonly isWhole?: boolean | undefined;
  /** The name of the file or the connection. The next dump of a database may have another one. */
  readonly sourceName?: string | undefined;
  /** Whether the application has written it. */
  readonly isWritten?: boolean | undefined;
  /** The key of its SQL dialect. */
  readonly dialect?: string | undefined;
  /** The name of its folder, if a script has one. */
  readonly folder?: string | undefined;
  /** Whether it has all objects of its database, as a dump does. Of a server, only some tables may be read. */
  readonly hasAllObjects?: boolean | undefined;
  /** What else its server has. */
  readonly listing?: ServerListing | undefined;
  /** Where the server lists the objects, by their ids in the file. */
  readonly serverPlaces?: ReadonlyMap<Id, readonly Statement[]> | undefined;
  /** The containers of the objects in their database, by the ids in the file. */
  readonly sourceContainers?: ReadonlyMap<Id, Statement> | undefined;
  /** Names of objects that the source has but that couldn't be read. */
  readonly unreadNames?: readonly string[] | undefined;
}

/** Whether all that is known of an entity comes from some of its documents. */
export const isSampled = ({ isOfDocuments, describedIds }: AboutFile, { id }: { readonly id: Id }): boolean =>
  Boolean(isOfDocuments) && !describedIds?.includes(id);

/** The state of one import, over all its files. The sets, the lists and `idMap` are changed on the way. */
export interface Joining extends Pairing, AboutFile {
  readonly target: TargetConfigs;
  readonly choose: ChooseStrategy;
  readonly convention: NamingConvention;
  readonly breathe: Breathe;
  readonly mergeSourceId?: Id | undefined;
  /** What the model itself says in the dialect of the file. */
  readonly ownWords?: OwnWords | undefined;
  /** What the model has and a file's dialect can't say. Nobody has lost that. */
  readonly untoldIds: Set<Id>;
  /** The present file, as the notes of the model know it. */
  readonly source: string;
  /**
   * Containers that objects are added to without a question: the destination, and those that an earlier file filled.
   */
  readonly openContainerIds: Set<Id>;
  /** Entities of which several files of this import describe parts. They are merged without a question. */
  readonly sharedIds: Set<Id>;
  /** How the model's objects were changed that the import has touched. */
  readonly changed: Map<Id, 'merge' | 'replace'>;
  readonly removedIds: Set<Id>;
  /** Those of these that a script has dropped, and that a warning names. */
  readonly droppedIds: Set<Id>;
  /** Whether one of the files has an object of the model, by its name. */
  readonly isComing: (item: TreeItem) => boolean;
  readonly warnings: string[];
  /** Values of people that the source may have replaced, and the objects that have others now. */
  readonly replaced: Replaced[];
  /** Collects what a file says where the model uses definitions, if wanted. */
  readonly uses?: DefinitionUse[];
  /** Definitions of single values that have another type in all of their uses now. */
  readonly retypedIds?: ReadonlySet<Id>;
  /** What the model has and its source hasn't. */
  readonly kept: Kept[];
  /** Fields that people have removed, and that a source has brought back. */
  readonly returnedNames: string[];
  /** Fields that people have moved to other objects, and of which a source says something else now. */
  readonly missedNames: string[];
  /** The read fields of both kinds, with the keys, indexes and checks that name them. */
  readonly returnedIds: Set<Id>;
  readonly awayIds: Set<Id>;
}

/** Something that only the model has: "orders.note". */
export interface Kept {
  readonly name: string;
  /** By which it is known that it was named before. None for what is only found while it is news. */
  readonly id?: Id;
  /** Whether it has no id, and is found at each reading. */
  readonly isToldAgain?: true;
}

/**
 * Creates a function that replaces ids from a file by those of the model. Most imports have nothing in common with it,
 * and skip the walk.
 */
export const createIdReplacer = (model: Model, { idMap }: Pairing): (<Value>(value: Value) => Value) => {
  const isNeeded = !isBlank(idMap);
  return (value) => (isNeeded ? addDefinitionsToPaths(model, replaceIdsByMap(idMap, value)) : value);
};

/** Remembers what has been collected so far, and returns a function that takes back all that has come since. */
export const rememberCollected = (joining: Joining): (() => void) => {
  const takeBacks = Object.values(joining).flatMap((value: unknown): (() => void) | readonly [] => {
    if (Array.isArray(value)) {
      const { length } = value;
      return () => void value.splice(length);
    }
    if (!(value instanceof Set)) return [];
    const before = new Set<unknown>(value);
    return () => {
      for (const each of value) if (!before.has(each)) value.delete(each);
    };
  });
  const { idMap } = joining;
  const before = { ...idMap };
  return () => {
    for (const takeBack of takeBacks) takeBack();
    for (const id of Object.keys(idMap)) if (!(id in before)) Reflect.deleteProperty(idMap, id);
    Object.assign(idMap, before);
  };
};
