import type { TargetConfigs } from '../../config/target.ts';
import type { Document } from '../../model/document.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { indexById } from '../../model/indexById.ts';
import type { NameKind } from '../../modelling/labels/objectName.ts';
import { findBoxColor } from '../scene/sceneBoxes.ts';
import type { TreeDisplay } from './faces.ts';

/** The data from which the trees of a model are created. */
export interface TreeSource extends Document {
  readonly target: TargetConfigs;
  readonly options: {
    readonly general: { readonly enableAbbreviationMode: boolean; readonly details?: boolean };
    readonly namingConvention: { readonly displayName: NameKind };
  };
}

export const getTreeDisplay = ({ general, namingConvention }: TreeSource['options']): TreeDisplay => ({
  displayName: namingConvention.displayName,
  enableAbbreviationMode: general.enableAbbreviationMode,
  showsDetails: general.details ?? false,
});

const definitionsColor = '#6f8896';

/** Returns the colour of a tree, which is that of its object's box. */
export const getTreeColor = ({ model, layout }: Document, [id = '']: IdPath): string =>
  findBoxColor(model, layout.erd, id) ?? definitionsColor;

/** Returns the path to the root of a tree: an object with its own tab, or a block of definitions. */
export const getTreePath = (model: Model, rootId: Id): IdPath => {
  const { id, definitions, externalDefinitions, collections = [] } = model;
  if (rootId === definitions?.id || rootId === externalDefinitions?.id) return [id, rootId];
  const owner = indexById(collections).has(rootId)
    ? undefined
    : collections.find((each) => each.definitions?.id === rootId);
  return owner ? [owner.id, rootId] : [rootId];
};
