import type { Breathe } from '../../common/breathe.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { isBlank } from '../../model/objects.ts';
import { replaceIdsByMap } from '../../model/replaceIds.ts';
import type { NamingConvention } from '../../modelling/names/conventions/namingOptions.ts';
import type { ChooseStrategy } from './conflicts.ts';
import { leadThroughDefinitions } from './derivedEntities.ts';
import type { Pairing } from './pairIds.ts';

/** What a merge has to know of a file beside its parts. */
export interface AboutFile {
  /** It holds documents, and no schema of them. */
  readonly isOfDocuments?: boolean | undefined;
  /** But of these entities it has a schema. */
  readonly describedIds?: readonly Id[] | undefined;
  /** It tells all columns of its tables, and their types whole: a size that isn't there is none. */
  readonly isOfDatabase?: boolean | undefined;
  /** What the source has, but didn't give. */
  readonly unreadNames?: readonly string[] | undefined;
}

/** Whether an entity is known by some of its documents alone. */
export const isSampled = ({ isOfDocuments, describedIds }: AboutFile, { id }: { readonly id: Id }): boolean =>
  Boolean(isOfDocuments) && !describedIds?.includes(id);

/** One import, over all its files. The sets, the lists and `idMap` are written to. */
export interface Joining extends Pairing, AboutFile {
  readonly target: TargetConfigs;
  readonly choose: ChooseStrategy;
  readonly convention: NamingConvention;
  readonly breathe: Breathe;
  readonly mergeSourceId?: Id | undefined;
  /** Containers that are merged into without a question: the destination, and those that an earlier file filled. */
  readonly openContainerIds: Set<Id>;
  /** Objects of the model that were merged into or replaced, by which of the two. */
  readonly changed: Map<Id, 'merge' | 'replace'>;
  readonly removedIds: Set<Id>;
  /** What the objects of all files are called. */
  readonly comingNames: ReadonlySet<string>;
  readonly warnings: string[];
  /** Columns that a table has in the model, and not in its database: "orders.note". */
  readonly keptFields: string[];
}

/** Gives what was read the ids of the model. Most imports meet nothing there, and are spared the walk. */
export const createIdFollower = (model: Model, { idMap }: Pairing): (<Value>(value: Value) => Value) => {
  const isNeeded = !isBlank(idMap);
  return (value) => (isNeeded ? leadThroughDefinitions(model, replaceIdsByMap(idMap, value)) : value);
};
