import {
  descriptionAttribute,
  type RelationKind,
  tellingAttributes,
} from '../../formats/dataDictionary/operatingModel.ts';
import type { Id } from '../../model/ids.ts';
import { listRows, textOrEmpty } from '../../model/objects.ts';

type Row = Readonly<Record<string, unknown>>;

/*
 * The dictionary exports what a view describes: assets, and what belongs to them. Each thing and each value in a view has
 * a name that no other has, and comes back under it. All things below an asset come as lists.
 */

const named = (name: string) => ({ name });

const identity = { name: 'assets', Id: named('id'), Signifier: named('fullName') } as const;
const domains = { Domain: { name: 'domains', Id: named('domainId') } } as const;

const getOnly = (name: string, value: string) => ({
  Filter: { Field: { name, operator: 'EQUALS', value } },
  // Without an order, pages may have the same assets.
  Order: [{ Field: { name: 'id', order: 'ASC' } }],
});

/** Where each kind of attribute has its value. The last is for all kinds, also those that have no name here. */
const valueMembers = {
  StringAttribute: 'LongExpression',
  BooleanAttribute: 'booleanValue',
  NumericAttribute: 'numericValue',
  MultiValueAttribute: 'values',
  Attribute: 'value',
} as const;

interface WantedAttribute {
  readonly kind: keyof typeof valueMembers;
  /** Without it, all of that kind. */
  readonly typeId?: string | undefined;
}

const viewAttributes = (wanted: readonly WantedAttribute[]): Row => {
  const views = wanted.map(({ kind, typeId }, index) => {
    const name = `attributes${index}`;
    const view = {
      name,
      ...(typeId && { labelId: typeId }),
      Id: named(`${name}Id`),
      [valueMembers[kind]]: named(`${name}Value`),
      AttributeType: { name: `${name}Type`, Name: named(`${name}TypeName`) },
    };
    return { kind, view };
  });
  return Object.fromEntries(
    [...Map.groupBy(views, ({ kind }) => kind)].map(([kind, same]) => [kind, same.map(({ view }) => view)]),
  );
};

/** The values of a row's attributes by the names of their types. Several of one type make a list. */
export const readAttributes = (row: Row): Readonly<Record<string, string>> => {
  const lists = Object.keys(row).filter((key) => /^attributes\d+$/.test(key));
  const found = new Map<unknown, { readonly type: string; readonly text: string }>();
  for (const name of lists.toSorted()) {
    for (const each of listRows(row[name])) {
      const value = each[`${name}Value`];
      const type = textOrEmpty(listRows(each[`${name}Type`])[0]?.[`${name}TypeName`]);
      const text = [value].flat().join(';');
      // The kind that stands for all may give those of the others once more.
      const key = each[`${name}Id`] ?? `${type} ${text}`;
      if (value !== undefined && value !== null && !found.has(key)) found.set(key, { type, text });
    }
  }
  const byType = Map.groupBy(found.values(), ({ type }) => type);
  return Object.fromEntries([...byType].map(([type, same]) => [type, same.map(({ text }) => text).join(';')]));
};

/** By their names, the ids of the types of attributes that the dictionary has. */
export type AttributeIds = ReadonlyMap<string, string>;

/** What tells which object of which model an asset is, and its description. The model comes first. */
const viewTelling = (ids: AttributeIds): Row =>
  viewAttributes(
    (
      [
        [tellingAttributes.model, 'StringAttribute'],
        [tellingAttributes.id, 'StringAttribute'],
        [tellingAttributes.modelName, 'StringAttribute'],
        [tellingAttributes.removed, 'BooleanAttribute'],
        [descriptionAttribute, 'StringAttribute'],
      ] as const
    ).flatMap(([name, kind]) => (ids.has(name) ? { kind, typeId: ids.get(name) } : [])),
  );

export const viewAssets = (domain: string): Row => ({
  ...identity,
  ...domains,
  DisplayName: named('displayName'),
  AssetType: { name: 'types', Id: named('typeId'), Signifier: named('typeName') },
  ...viewAttributes((Object.keys(valueMembers) as WantedAttribute['kind'][]).map((kind) => ({ kind }))),
  ...getOnly('domainId', domain),
});

export const readType = (row: Row): { readonly id: unknown; readonly name: string } => {
  const [type] = listRows(row['types']);
  return { id: type?.['typeId'], name: textOrEmpty(type?.['typeName']) };
};

/** The assets of a domain with little about each. */
export const viewNames = (domain: string, ids: AttributeIds): Row => ({
  ...identity,
  ...domains,
  ...viewTelling(ids),
  ...getOnly('domainId', domain),
});

/** The same of a model, wherever it was published. The dictionary must know the attribute that names an asset's model. */
export const viewModel = (modelId: Id, ids: AttributeIds): Row => ({
  ...identity,
  ...domains,
  ...viewTelling(ids),
  ...getOnly('attributes0Value', modelId),
});

export const readDomainId = (row: Row): unknown => listRows(row['domains'])[0]?.['domainId'];

/** The ids that the dictionary has given to types of relations. */
export type RelationIds = Readonly<Partial<Record<RelationKind, string>>>;

/** What the assets of a domain are the source of. */
export const viewRelations = (domain: string, ids: RelationIds): Row => ({
  ...identity,
  ...domains,
  Relation: Object.entries(ids).map(([kind, typeId]) => ({
    name: kind,
    typeId,
    type: 'SOURCE',
    TargetAsset: { name: `${kind}Ends`, Id: named(`${kind}End`) },
  })),
  ...getOnly('domainId', domain),
});

export const readRelations = (rows: readonly Row[], ids: RelationIds) =>
  rows.flatMap((row) =>
    (Object.keys(ids) as RelationKind[]).flatMap((kind) =>
      listRows(row[kind])
        .flatMap((relation) => listRows(relation[`${kind}Ends`]))
        .map((end) => ({ kind, source: String(row['id']), target: String(end[`${kind}End`]) })),
    ),
  );
