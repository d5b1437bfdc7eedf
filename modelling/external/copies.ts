import type { Definition } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';

/** Whether a path leads to the block of external definitions, to one of them, or to a field of one. */
export const isAmongCopies = ({ id, externalDefinitions }: Model, [rootId, blockId]: IdPath): boolean =>
  rootId === id && blockId !== undefined && blockId === externalDefinitions?.id;

/**
 * Whether a path leads inside of such a copy. The copy itself may be renamed or deleted, while the next update would
 * undo any change inside of it.
 */
export const isInsideCopy = (model: Model, path: IdPath): boolean => path.length > 3 && isAmongCopies(model, path);

/** The references to these copies, or to all of them, and to fields in them. */
export const listUsers = ({ externalDefinitions }: Model, ids?: ReadonlySet<Id>): readonly IdPath[] =>
  (externalDefinitions?.properties ?? []).filter(({ id }) => ids?.has(id) ?? true).flatMap(getUsers);

/** The references to a definition, and to fields in it. */
export const getUsers = ({ definitionRefs = [], properties = [] }: Definition): readonly IdPath[] => [
  ...definitionRefs,
  ...properties.flatMap(getUsers),
];
