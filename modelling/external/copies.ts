import type { Definition } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';

/** The block of external definitions, one of them, or a field of one. */
export const isAmongCopies = ({ id, externalDefinitions }: Model, [rootId, blockId]: IdPath): boolean =>
  rootId === id && blockId !== undefined && blockId === externalDefinitions?.id;

/** The model may name its copy of a definition, and give it up. Whatever it changed inside, the next update would undo. */
export const isInsideCopy = (model: Model, path: IdPath): boolean => path.length > 3 && isAmongCopies(model, path);

/** The references to these copies, or to all, and to fields in them. */
export const listUsers = ({ externalDefinitions }: Model, ids?: ReadonlySet<Id>): readonly IdPath[] =>
  (externalDefinitions?.properties ?? []).filter(({ id }) => ids?.has(id) ?? true).flatMap(getUsers);

/** The references to a definition, and to fields in it. */
export const getUsers = ({ definitionRefs = [], properties = [] }: Definition): readonly IdPath[] => [
  ...definitionRefs,
  ...properties.flatMap(getUsers),
];
