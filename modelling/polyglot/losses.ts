import { memoizeWith } from '../../common/memoize.ts';
import { isEqual } from '../../common/records.ts';
import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getText } from '../../config/texts/getText.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { deepPickBy, isBlank, omit, ownValue } from '../../model/objects.ts';
import { indexFields } from '../fieldIndex.ts';
import { isTechnicalType, typeOf } from '../fieldTypes/fieldTypes.ts';
import { isJsonType } from '../fieldTypes/jsonTypes.ts';
import { getName } from '../items/idToNames.ts';
import { relationshipLinkKeys } from '../items/relationshipLinks.ts';
import { placeKeys } from '../references/referenceKeys.ts';
import { convertFieldTypes } from '../typeMapping/convertTypes.ts';
import { getModes } from '../typeMapping/findType.ts';
import { isPolyglotTarget } from './links.ts';

export interface Converted {
  readonly from: TargetConfigs;
  readonly to: TargetConfigs;
  readonly model: Model;
  /** Its items have the ids that they have in the model. Objects that it lacks weren't asked for. */
  readonly converted: Model;
  /** The objects that are taken from it, where those aren't all. */
  readonly chosen?: ReadonlySet<Id> | undefined;
}

export interface Loss {
  /** A property or a type, as the model's target calls it. */
  readonly what: string;
  /** The first items that had it, and how many more. */
  readonly where: string;
}

/** What a model says and its conversion doesn't. */
export const describeLosses = (conversion: Converted): readonly Loss[] =>
  [...Map.groupBy(listLosses(conversion), ({ what }) => what)].map(([what, losses]) => {
    const names = losses
      .slice(0, mostNames)
      .map(({ name }) => name)
      .join(', ');
    const more = losses.length - mostNames;
    return { what, where: more > 0 ? getText(undefined, 'POLYGLOT___AND_MORE', { names, more }) : names };
  });

const mostNames = 2;

function* listLosses(conversion: Converted): Generator<{ readonly what: string; readonly name: string }> {
  const { model, converted, chosen } = conversion;
  const lists: readonly (readonly [Category, readonly TreeItem[] | undefined, readonly TreeItem[] | undefined])[] = [
    ['bucket', model.buckets, converted.buckets],
    ['collection', model.collections, converted.collections],
    ['view', model.views, converted.views],
    ['relationship', model.relationships, converted.relationships],
    ['definitions', model.definitions && [model.definitions], converted.definitions && [converted.definitions]],
  ];
  for (const [category, objects = [], results] of lists) {
    for (const object of objects) {
      const result = indexById(results).get(object.id);
      if (!result || (category !== 'definitions' && chosen?.has(object.id) === false)) continue;

      const name = getName(object);
      for (const what of listLostValues(conversion, { category, item: object, result })) yield { what, name };
      for (const [id, { field }] of indexFields(object)) {
        const kept = indexFields(result).get(id)?.field;
        for (const what of kept ? listLostOfField(conversion, field, kept) : []) {
          yield { what, name: [name, getName(field)].filter(Boolean).join('.') };
        }
      }
    }
  }
  for (const edge of model.graphConnections ?? []) {
    const name = indexById(model.relationships).get(edge.id)?.name ?? '';
    if (edge.properties?.length) yield { what: getText(undefined, 'POLYGLOT___LOST_EDGE_FIELDS'), name };
  }
}

type Category = 'bucket' | 'collection' | 'view' | 'relationship' | 'definitions' | 'field';

const listLostOfField = (conversion: Converted, field: Field, result: Field): readonly string[] => [
  ...listLostValues(conversion, { category: 'field', item: field, result }),
  ...(field.properties?.length && !result.properties ? [getText(undefined, 'POLYGLOT___LOST_CHILDREN')] : []),
  // A derived model is meant to have other types than its polyglot one.
  ...(isPolyglotTarget(conversion.to) ? listLostType(conversion, field, result) : []),
];

/** A type is lost where a model of the same target would get another one back. */
const listLostType = (conversion: Converted, field: Field, result: Field): readonly string[] => {
  const { from, to } = conversion;
  if (isTechnicalType(field.type) || isJsonType(from, typeOf(field))) return [];

  const known = getTypesBack(from, to);
  const key = [typeOf(result), result.mode, result['format']].join();
  const back = known.get(key) ?? convertFieldTypes({ from: to, to: from }, [omit(result, ['properties'])])[0] ?? result;
  known.set(key, back);
  const mode = getModes(from, typeOf(field)).find((name) => name === field.mode);
  if (typeOf(back) === typeOf(field) && (!mode || back.mode === mode)) return [];

  return [getText(undefined, 'POLYGLOT___LOST_TYPE', { type: mode ?? typeOf(field), standIn: typeOf(result) })];
};

const getTypesBack = memoizeWith((_from: TargetConfigs, _to: TargetConfigs) => new Map<string, Field>());

const listLostValues = (
  { from }: Converted,
  { category, item, result }: { readonly category: Category; readonly item: TreeItem; readonly result: TreeItem },
): readonly string[] => {
  const presets = getPresets(from, category, item);
  const isLost = ({ fieldKeyword: keyword = '', defaultValue }: PropertyDescriptor): boolean =>
    item[keyword] !== undefined &&
    !hasArrived(keyword, { item, result }) &&
    ![undefined, presets?.[keyword], defaultValue].some((usual) => isEqual(gistOf(item[keyword]), gistOf(usual)));
  const lost = getConfigStructureByItemAndCategory({ target: from, item, category }).filter(isLost);

  return [
    ...new Set(
      lost.map(({ fieldKeyword = '', fieldName }) =>
        // The key itself arrives, as a mark on its fields.
        fieldKeyword === (category === 'field' ? 'primaryKeyOptions' : 'primaryKey')
          ? getText(undefined, 'POLYGLOT___LOST_KEY_DETAILS')
          : fieldName || fieldKeyword,
      ),
    ),
  ];
};

/** As it is, or in the other target's way. */
const hasArrived = (keyword: string, { item, result }: Readonly<Record<'item' | 'result', TreeItem>>): boolean =>
  result[keyword] !== undefined ||
  saidOtherwise.has(keyword) ||
  Object.hasOwn(result['customProperties'] ?? {}, keyword) ||
  (ownValue(standIns, keyword) ?? []).some((standIn) => result[standIn]) ||
  (keyword === 'format' && formatsOfTypes.includes(String(item[keyword])));

const getPresets = (target: TargetConfigs, category: Category, item: TreeItem) =>
  category === 'field'
    ? target.fieldConfiguration.defaultsValue[typeOf(item)]
    : category === 'definitions'
      ? undefined
      : target.modelConfigJSON[category];

/** A value without what is empty or off in it, and without the ids of its rows. */
const gistOf = (value: unknown): unknown => {
  const tells = (each: unknown): boolean => !isBlank(each) && each !== false && each !== null;
  const gist = deepPickBy(value, (each, key) => key !== 'id' && tells(each));
  const rows = Array.isArray(gist) ? gist.filter(tells) : gist;

  return tells(rows) ? rows : undefined;
};

/** A type, its size, a place and links are said in each target's own way. Samples and notes say nothing of the data. */
const saidOtherwise: ReadonlySet<string> = new Set([
  ...placeKeys,
  ...relationshipLinkKeys,
  ...'type childType mode subtype synonym physicalType length maxLength hasMaxLength precision scale'.split(' '),
  ...'compositePrimaryKey sample sources vodaravoOnly refPath quorvelanStyles'.split(' '),
]);

const standIns: Readonly<Record<string, readonly string[]>> = {
  default: ['now'],
  primaryKey: ['partitionKey', 'sortKey'],
  partitionKey: ['primaryKey'],
};

const formatsOfTypes = ['date', 'time', 'date-time', 'uuid'];
