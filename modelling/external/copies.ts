import type { IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';

/** The block of external definitions, one of them, or a field of one. */
export const isAmongCopies = ({ id, externalDefinitions }: Model, [rootId, blockId]: IdPath): boolean =>
  rootId === id && blockId !== undefined && blockId === externalDefinitions?.id;

/** The model may name its copy of a definition, and give it up. Whatever it changed inside, the next update would undo. */
export const isInsideCopy = (model: Model, path: IdPath): boolean => path.length > 3 && isAmongCopies(model, path);
