/*
 * Turns assets and relations into the rows that a view configuration asks for, under the names
 * chosen in that configuration. The request is checked first, and unknown members, repeated names,
 * a missing order or an unsupported filter throw an error. Each asset then becomes a nested row,
 * and filtering, sorting and cutting out the page work on these finished rows. The member check is
 * also exported for other code that takes requests.
 */
import { listRows, omit, recordOrEmpty } from '../../model/objects.ts';

type Row = Readonly<Record<string, unknown>>;

interface Attribute {
  readonly id: string;
  readonly type: Row;
  readonly value: unknown;
}

export interface ShownAsset {
  readonly id: string;
  readonly fullName: unknown;
  readonly displayName: unknown;
  readonly type: Row;
  readonly domain: string;
  readonly attributes: readonly Attribute[];
}

export interface Shown {
  readonly assets: readonly ShownAsset[];
  readonly relations: readonly Row[];
  /** Whether attributes of all kinds are returned in the general list. */
  readonly isOld: boolean;
}

/**
 * For each kind of attribute, the view member that lists it and the name of its value there. Other
 * kinds appear under "Attribute" with "value".
 */
const ownKinds: Readonly<Record<string, readonly [string, string]>> = {
  STRING: ['StringAttribute', 'LongExpression'],
  BOOLEAN: ['BooleanAttribute', 'booleanValue'],
  NUMERIC: ['NumericAttribute', 'numericValue'],
  MULTI_VALUE_LIST: ['MultiValueAttribute', 'values'],
};

/** Creates the export for a view: a tree in which every item has the name from the view. */
export const showView = (body: Row, shown: Shown): Row => {
  const view = recordOrEmpty(body['ViewConfig']);
  checkMembers(body, ['ViewConfig']);
  checkMembers(view, ['displayStart', 'displayLength', 'Resources']);
  const resource = recordOrEmpty(view['Resources']);
  checkMembers(resource, ['Asset']);
  // Filter and Order are left out because they refer to names instead of defining them.
  const names = listNames(omit(recordOrEmpty(resource['Asset']), ['Filter', 'Order']));
  if (new Set(names).size < names.length) throw new Error('Each name must be unique.');

  const start = Number(view['displayStart']);
  const length = Number(view['displayLength']);
  // Written as a negation so that a missing length, which becomes NaN, is refused too. 10000 is
  // still accepted, 0 isn't.
  if (!(length > 0 && length <= 10_000)) throw new Error('Too many rows.');
  const { name, Filter, Order, ...members } = recordOrEmpty(resource['Asset']);
  const { Field: filter } = recordOrEmpty(Filter);
  const { name: field, operator, value } = recordOrEmpty(filter);
  if (operator !== 'EQUALS' || !names.includes(String(field))) throw new Error(`No filter for ${String(field)}.`);
  if (listRows(Order).length === 0) throw new Error('Pages need an order.');
  // Filtering needs the finished rows, because the field is a name from the view and may lie deep
  // inside. Sorting uses the value named "id", whatever order was requested. Paging comes last:
  // start 20 and length 10 return the 21st to the 30th match.
  const rows = shown.assets
    .map((asset) => showAsset(asset, members, shown))
    .filter((row) => listValues(row, String(field)).includes(value))
    .toSorted((left, right) => String(left['id']).localeCompare(String(right['id'])));
  return { view: { [String(name)]: rows.slice(start, start + length) } };
};

const showAsset = (asset: ShownAsset, members: Row, { relations, isOld }: Shown): Row => {
  const shown: Record<string, unknown> = {};
  // The keys of the values are also the members that the view may ask for. With the value "a1" for
  // Id, the view { name: "Type", Id: { name: "typeId" } } gives { typeId: "a1" }. Its own name is
  // skipped, since the caller uses it as the key of the whole list.
  const showAll = (view: Row, values: Row): Row => {
    checkMembers(view, ['name', ...Object.keys(values)]);
    return Object.fromEntries(
      Object.entries(view).flatMap(([key, member]) =>
        key === 'name' ? [] : [[recordOrEmpty(member)['name'], values[key]]],
      ),
    );
  };
  const showAttribute = (kind: string, view: Row): readonly Row[] =>
    asset.attributes.flatMap(({ id, type, value }) => {
      const [ownKind, ownMember] = ownKinds[String(type['kind'])] ?? ['Attribute', 'value'];
      // Without a labelId the type is compared with itself, so attributes of all types pass.
      if ((view['labelId'] ?? type['id']) !== type['id']) return [];
      // A boolean attribute is shown under "BooleanAttribute", and under "Attribute" only if the
      // dictionary isn't old. One without a kind of its own is shown under "Attribute" in both.
      if (kind !== ownKind && (kind !== 'Attribute' || isOld)) return [];
      const { AttributeType, ...others } = omit(view, ['labelId']);
      const typeView = recordOrEmpty(AttributeType);
      const row: Row = {
        ...showAll(others, { Id: id, [kind === 'Attribute' ? 'value' : ownMember]: value }),
        [String(typeView['name'])]: [showAll(typeView, { Id: type['id'], Name: type['name'] })],
      };
      return [row];
    });

  for (const [key, member] of Object.entries(members)) {
    // A member can occur several times under different names, such as one list of attributes per
    // labelId.
    for (const view of listRows(member)) {
      const { name } = view;
      const set = (value: unknown) => void (shown[String(name)] = value);
      if (key === 'Id') set(asset.id);
      else if (key === 'Signifier') set(asset.fullName);
      else if (key === 'DisplayName') set(asset.displayName);
      else if (key === 'AssetType') set([showAll(view, { Id: asset.type['id'], Signifier: asset.type['name'] })]);
      else if (key === 'Domain') set([showAll(view, { Id: asset.domain })]);
      else if (key.endsWith('Attribute')) set(showAttribute(key, view));
      else if (key === 'Relation' && view['type'] === 'SOURCE') {
        checkMembers(view, ['name', 'typeId', 'type', 'TargetAsset']);
        const end = recordOrEmpty(view['TargetAsset']);
        // Only relations that start at this asset count, and each gives one row with its target.
        const own = relations.filter(({ typeId, source }) => typeId === view['typeId'] && source === asset.id);
        set(own.map(({ target }) => ({ [String(end['name'])]: [showAll(end, { Id: target })] })));
      } else throw new Error(`Unknown member ${key}.`);
    }
  }
  return shown;
};

/**
 * Reports an unknown member before a missing one. A required member may be null, false or 0, but
 * not undefined.
 */
export const checkMembers = (record: Row, known: readonly string[], needed: readonly string[] = []): void => {
  const unknown = Object.keys(record).find((key) => !known.includes(key) && !needed.includes(key));
  if (unknown) throw new Error(`Unknown member ${unknown}.`);
  const missing = needed.find((key) => record[key] === undefined);
  if (missing) throw new Error(`${missing} is required.`);
};

/**
 * Includes the name of the view itself, so nested members can't reuse it either.
 */
const listNames = (view: Row): readonly string[] =>
  Object.entries(view).flatMap(([key, value]) =>
    key === 'name' ? [String(value)] : listRows(value).flatMap((each) => listNames(each)),
  );

/**
 * Collects the values from all nested rows, so an asset matches the filter if any one of its
 * attributes has the wanted value.
 */
const listValues = (row: Row, name: string): readonly unknown[] =>
  Object.entries(row).flatMap(([key, value]) =>
    key === name ? [value] : listRows(value).flatMap((each) => listValues(each, name)),
  );
