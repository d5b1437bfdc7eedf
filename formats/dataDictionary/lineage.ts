import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { indexFields } from '../../modelling/fieldIndex.ts';
import { getOriginId } from '../../modelling/polyglot/links.ts';
import type { AssetNames } from './assetNames.ts';
import type { AssetReference, ComplexRelationRecord } from './assets.ts';
import type { ShownColumns } from './shownColumns.ts';

interface Tracing {
  readonly model: Model;
  readonly item: TreeItem;
  readonly names: AssetNames;
  readonly shown: ShownColumns;
  /** Whether the columns may derive from a polyglot model. */
  readonly isDerived: boolean;
  /** The name of the item's mapping specification. */
  readonly specification: string;
}

/** The sources of an object's columns: the tables that a view reads, or a polyglot model. */
export const traceColumns = ({
  model,
  item,
  names,
  shown,
  isDerived,
  specification,
}: Tracing): readonly ComplexRelationRecord[] => {
  const findSource = ({ id, refType, refIdPath = [] }: TreeItem): AssetReference | undefined => {
    if (refType === 'collectionReference' && refIdPath.length > 1)
      return names.find(refIdPath) ?? { objectId: shown.getColumnId(refIdPath) };
    // Only definitions have ids of their own. As one of the model's own, a definition no longer has the link to its
    // origin.
    const follower = indexById<TreeItem>(model.definitions?.properties).get(id);
    return isDerived ? { originId: (follower && getOriginId(follower)) ?? id } : undefined;
  };

  const columns: readonly (readonly [Id, AssetReference | undefined])[] = [
    ...[...indexFields(item).values()].map(({ field }) => [field.id, findSource(field)] as const),
    ...(isDerived ? shown.listIds(item.id) : []).map((id) => [id, { originId: id }] as const),
  ];
  return columns
    .flatMap(([id, parent]) => {
      const child = names.find([item.id, id]);
      return parent && child ? [{ id, parent, child }] : [];
    })
    .map(({ id, parent, child }, index) => ({
      kind: 'mapping',
      // Models that derive from the same one have fields with the same ids.
      externalId: `${item.id}:${id}`,
      legs: { parent, relationship: specification, child },
      attribute: String(index + 1),
    }));
};
