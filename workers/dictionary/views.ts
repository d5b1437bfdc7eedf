import {
  descriptionAttribute,
  type RelationKind,
  tellingAttributes,
} from '../../formats/dataDictionary/operatingModel.ts';
import type { Id } from '../../model/ids.ts';
import { listRows, textOrEmpty } from '../../model/objects.ts';

type Row = Readonly<Record<string, unknown>>;

/*
 * A view describes what the dictionary exports: assets, and what belongs to them. Each object and each value in a view
 * needs a unique name, which it also has in the result. Everything below an asset is returned as lists.
 */

const named = (name: string) => ({ name });

const identity = { name: 'assets', Id: named('id'), Signifier: named('fullName') } as const;
const domains = { Domain: { name: 'domains', Id: named('domainId') } } as const;

const getOnly = (name: string, value: string) => ({
  Filter: { Field: { name, operator: 'EQUALS', value } },
  // Without an order, an asset may be on several pages.
  Order: [{ Field: { name: 'id', order: 'ASC' } }],
});

/** The member with the value for each kind of attribute. The last is for all other kinds. */
const valueMembers = {
  StringAttribute: 'LongExpression',
  BooleanAttribute: 'booleanValue',
  NumericAttribute: 'numericValue',
  MultiValueAttribute: 'values',
  Attribute: 'value',
} as const;

interface WantedAttribute {
  readonly kind: keyof typeof valueMembers;
  /** When left out, all attributes of that kind. */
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

/** The values of a row's attributes by the names of their types. Several of the same type become a list. */
export const readAttributes = (row: Row): Readonly<Record<string, string>> => {
  const lists = Object.keys(row).filter((key) => /^attributes\d+$/.test(key));
  const found = new Map<unknown, { readonly type: string; readonly text: string }>();
  for (const name of lists.toSorted()) {
    for (const each of listRows(row[name])) {
      const value = each[`${name}Value`];
      const type = textOrEmpty(listRows(each[`${name}Type`])[0]?.[`${name}TypeName`]);
      const text = [value].flat().join(';');
      // The general kind may repeat attributes of the others.
      const key = each[`${name}Id`] ?? `${type} ${text}`;
      if (value !== undefined && value !== null && !found.has(key)) found.set(key, { type, text });
    }
  }
  const byType = Map.groupBy(found.values(), ({ type }) => type);
  return Object.fromEntries([...byType].map(([type, same]) => [type, same.map(({ text }) => text).join(';')]));
};

/** The ids of the dictionary's types of attributes, by their names. */
export type AttributeIds = ReadonlyMap<string, string>;

/** The attributes that identify an asset's object and model, and its description. The model comes first. */
const viewIdentity = (ids: AttributeIds): Row =>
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

/** The view of a domain's assets with only a few attributes. */
export const viewNames = (domain: string, ids: AttributeIds): Row => ({
  ...identity,
  ...domains,
  ...viewIdentity(ids),
  ...getOnly('domainId', domain),
});

/** The same for the assets of a model in all domains. The dictionary must have the attribute with an asset's model. */
export const viewModel = (modelId: Id, ids: AttributeIds): Row => ({
  ...identity,
  ...domains,
  ...viewIdentity(ids),
  ...getOnly('attributes0Value', modelId),
});

export const readDomainId = (row: Row): unknown => listRows(row['domains'])[0]?.['domainId'];

/** The dictionary's ids for types of relations. */
export type RelationIds = Readonly<Partial<Record<RelationKind, string>>>;

/** The relations whose source is an asset of the domain. */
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
