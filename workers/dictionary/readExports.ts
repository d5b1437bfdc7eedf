import type { FoundComplexRelation, FoundDomain } from '../../formats/dataDictionary/assets.ts';
import {
  type ComplexRelationKind,
  complexRelationTypes,
  type ComplexRelationType,
  type Leg,
  type RelationKind,
} from '../../formats/dataDictionary/operatingModel.ts';
import { listRows, recordOrEmpty, textOf, textOrEmpty } from '../../model/objects.ts';

type Rows = readonly Readonly<Record<string, unknown>>[];

/** The rows of the three exports. */
export interface Exported {
  readonly assets: Rows;
  readonly relations: Rows;
  readonly complexRelations: Rows;
}

export const readExports = (
  exported: Exported,
  kinds: ReadonlyMap<unknown, RelationKind>,
  getUrl: (assetId: string) => string,
): FoundDomain => ({
  assets: exported.assets.map((row) => ({
    id: String(row['id']),
    name: textOrEmpty(row['fullName']),
    displayName: textOf(row['displayName']),
    type: textOrEmpty(recordOrEmpty(row['type'])['name']),
    attributes: readAttributes(row),
    url: getUrl(String(row['id'])),
  })),
  relations: exported.relations.flatMap((row) => {
    const kind = kinds.get(getId(row['type']));
    return kind ? [{ kind, source: getId(row['source']), target: getId(row['target']) }] : [];
  }),
  complexRelations: exported.complexRelations.flatMap((row) => readComplexRelation(row) ?? []),
});

/** Nothing where it isn't of the application's own types. */
export const readComplexRelation = (row: Rows[number]): FoundComplexRelation | undefined => {
  const name = recordOrEmpty(row['type'])['name'];
  const [kind, type] =
    (Object.entries(complexRelationTypes) as [ComplexRelationKind, ComplexRelationType][]).find(
      ([, each]) => each.name === name,
    ) ?? [];
  if (!kind || !type) return undefined;

  const byRole = new Map(listRows(row['legs']).map(({ role, asset }) => [role, getId(asset)]));
  const legs = Object.entries(type.legs).map(([leg, [, role]]) => [leg, byRole.get(role) ?? '']);
  return {
    kind,
    legs: Object.fromEntries(legs) as Record<Leg, string>,
    attribute: readAttributes(row)[type.attribute],
  };
};

/** Several values of one type make a list. */
export const readAttributes = (row: Rows[number]): Readonly<Record<string, string>> => {
  const values = Map.groupBy(listRows(row['attributes']), ({ type }) => textOrEmpty(recordOrEmpty(type)['name']));
  return Object.fromEntries(
    [...values].map(([name, same]) => [name, same.map(({ value }) => String(value)).join(';')]),
  );
};

export const getId = (value: unknown): string => String(recordOrEmpty(value)['id']);
