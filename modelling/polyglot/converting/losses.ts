import { mapSliced, type Sliced } from '../../../common/breathe.ts';
import { memoize, memoizeWith } from '../../../common/memoize.ts';
import { isEqual } from '../../../common/records.ts';
import type { PropertyDescriptor } from '../../../config/descriptors/propertyDescriptor.ts';
import { checkFeature } from '../../../config/features/features.ts';
import { getConfigStructureByItemAndCategory } from '../../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import { getTargetText, getText, type TextKey } from '../../../config/texts/getText.ts';
import type { Field, TreeItem } from '../../../model/field.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import { getProperty, deepPickBy, isBlank, omit, ownValue } from '../../../model/objects.ts';
import { placeKeys, relationshipLinkKeys } from '../../../model/propertyRoles.ts';
import { listFields } from '../../../model/treeWalks.ts';
import { indexFields } from '../../fieldIndex.ts';
import { getItemByPath, isReference, isThere } from '../../navigation.ts';
import { isChoice, isTechnicalType, typeOf } from '../../fieldTypes/fieldTypes.ts';
import { isJsonType } from '../../fieldTypes/jsonTypes.ts';
import { withNamedKey } from '../../convert/containerKeys.ts';
import { getName } from '../../items/idToNames.ts';
import { convertFieldTypes } from '../../typeMapping/convertTypes.ts';
import { getModes } from '../../typeMapping/findType.ts';
import { findKeyFault } from '../../relationships/keyFault.ts';
import { isWhole } from '../../relationships/rules.ts';
import type { KeptValues } from '../fillGaps.ts';
import { isPolyglotTarget } from '../links.ts';

export interface Converted {
  readonly from: TargetConfigs;
  readonly to: TargetConfigs;
  readonly model: Model;
  /** The result, whose items have the same ids as in the model. Objects that it lacks weren't chosen. */
  readonly converted: Model;
  /** The chosen objects, unless all are. */
  readonly chosen?: ReadonlySet<Id> | undefined;
  /** Whether fields may have become entities. */
  readonly normalization?: boolean | undefined;
}

export interface Loss {
  /** The name of a property or a type in the model's target. */
  readonly what: string;
  /** The first item that had it, and the number of others. */
  readonly where: string;
}

/** Describes what a model has and its conversion lacks. */
export function* describeLosses(conversion: Converted): Sliced<readonly Loss[]> {
  const lost = yield* mapSliced(listPairs(conversion), (pair) => listLostOfObject(conversion, pair));
  const lostEdges = (conversion.model.graphConnections ?? [])
    .filter(({ properties }) => properties?.length)
    .map(({ id }) => ({
      what: getText('POLYGLOT___LOST_EDGE_FIELDS'),
      where: indexById(conversion.model.relationships).get(id)?.name ?? '',
    }));

  return groupLosses([...lost.flat(), ...lostEdges, ...listLostViews(conversion), ...listLostJoins(conversion)]);
}

/** Describes values of a polyglot model that stayed, although a model that was merged with it has others. */
export const describeKept = (target: TargetConfigs, kept: readonly KeptValues[]): readonly Loss[] =>
  groupLosses(
    kept.flatMap(({ object, item, keywords }) => {
      const category = item !== object ? 'field' : 'collectionName' in object ? 'collection' : 'view';
      const where = [...new Set([object, item])].map(getName).join('.');
      const named = getConfigStructureByItemAndCategory({ target, item, category }).flatMap(
        ({ fieldKeyword = '', fieldName }) => (keywords.includes(fieldKeyword) && fieldName ? fieldName : []),
      );
      const names = keywords.includes('type') ? [getText('PROPERTIES_PANE___TYPE'), ...named] : named;
      return [...new Set(names)].map((what) => ({ what, where }));
    }),
  );

/** Each property once, with the first items that have it. */
const groupLosses = (all: readonly Loss[]): readonly Loss[] =>
  [...Map.groupBy(all, ({ what }) => what)].map(([what, losses]) => {
    const [names = '', second] = losses.slice(0, 2).map(({ where }) => where);
    const more = losses.length - 1;
    const where =
      more > 1 ? getText('POLYGLOT___AND_MORE', { names, more }) : [names, second].filter(Boolean).join(', ');
    return { what, where };
  });

/** A target without views isn't even offered any, so all of them are lost. */
const listLostViews = ({ from, to, model }: Converted): readonly Loss[] =>
  checkFeature(to, 'views.enabled')
    ? []
    : (model.views ?? [])
        .filter((view) => !view.vodaravoOnly)
        .map((view) => ({ what: getTargetText(from, 'OBJECT___BROWSER_VIEWS'), where: getName(view) }));

/** A foreign key joins fields. A relationship without them only says something in a polyglot model. */
const listLostJoins = ({ from, to, model, converted, chosen }: Converted): readonly Loss[] =>
  (isPolyglotTarget(from) ? (converted.relationships ?? []) : []).flatMap((relationship) => {
    const wasWhole = isWhole(indexById(model.relationships).get(relationship.id) ?? relationship, model);
    const isLost =
      chosen?.has(relationship.id) !== false &&
      wasWhole &&
      findKeyFault({ target: to, model: converted }, relationship)?.kind === 'end';
    return isLost ? [{ what: getText('POLYGLOT___LOST_JOINS'), where: getName(relationship) }] : [];
  });

type Category = 'bucket' | 'collection' | 'view' | 'relationship' | 'definitions' | 'field';

/** An item, and the result of its conversion. */
interface Pair {
  readonly category: Category;
  readonly item: TreeItem;
  readonly result: TreeItem;
}

const listPairs = ({ model, converted, chosen }: Converted): readonly Pair[] => {
  const lists: readonly (readonly [Category, readonly TreeItem[] | undefined, readonly TreeItem[] | undefined])[] = [
    ['bucket', model.buckets, converted.buckets],
    ['collection', model.collections, converted.collections],
    ['view', model.views, converted.views],
    ['relationship', model.relationships, converted.relationships],
    ['definitions', model.definitions && [model.definitions], converted.definitions && [converted.definitions]],
  ];
  return lists.flatMap(([category, items = [], results]) =>
    items.flatMap((item) => {
      const result = indexById(results).get(item.id);
      return result && (category === 'definitions' || chosen?.has(item.id) !== false) ? { category, item, result } : [];
    }),
  );
};

const listLostOfObject = (conversion: Converted, pair: Pair): readonly Loss[] => {
  const name = getName(pair.item);
  const kept = indexFields(pair.result);
  // Other tables have the fields of what has become one.
  const moved = conversion.normalization ? indexAllFields(conversion.converted) : undefined;
  const ofFields = [...indexFields(pair.item).values()].flatMap(({ field }) => {
    const result = kept.get(field.id)?.field ?? moved?.get(field.id);
    const lost = [
      ...(result
        ? listLostOfField(conversion, field, result)
        : [...listLostRules(field), ...listLostColumn(conversion, field)]),
      ...(moved ? listLostInTables(conversion, field, moved) : []),
    ];
    return lost.map((what) => ({ what, where: [name, getName(field)].filter(Boolean).join('.') }));
  });

  return [...listLostValues(conversion, pair).map((what) => ({ what, where: name })), ...ofFields];
};

const indexAllFields = memoize(
  ({ collections = [] }: Model): ReadonlyMap<Id, Field> =>
    new Map(collections.flatMap((entity) => [...indexFields(entity)].map(([id, { field }]) => [id, field] as const))),
);

/** Tables have columns with names, and that of a list has rows of one kind: its objects, or its plain values. */
const listLostInTables = ({ to }: Converted, field: Field, moved: ReadonlyMap<Id, Field>): readonly string[] => {
  const items = field.properties?.filter(({ arrayItem, type }) => arrayItem && type !== 'null') ?? [];
  const isGone = (item: Field): boolean =>
    !isReference(item) && ![item, ...listFields(item)].some(({ id }) => moved.has(id));
  return [
    ...(items.length > 1 && items.some(isGone) ? [getText('POLYGLOT___LOST_FURTHER_TYPES')] : []),
    ...(field.isPatternField && checkFeature(to, 'disablePatternField') ? [getText('POLYGLOT___LOST_PATTERNS')] : []),
  ];
};

/**
 * The fields of a choice or a condition that is gone are optional, and nothing says when they are needed. Where an object
 * has become an entity, a text in its place has none.
 */
const listLostRules = ({ type, choice, multipleTypes = [], properties = [] }: Field): readonly string[] => {
  if (type === 'conditional') return [getText('POLYGLOT___LOST_CONDITIONS')];
  const [objects, values] = [true, false].map((isWanted) =>
    multipleTypes.filter((each) => each.type !== 'null' && (each.type === 'document') === isWanted),
  );
  if (objects?.length && values?.length) return [getText('POLYGLOT___LOST_FURTHER_TYPES')];
  const held = properties.filter(
    (each) => isReference(each) || each.properties?.some(({ type: below }) => below !== 'null'),
  );
  return choice && choice !== 'allOf' && held.length > (choice === 'not' ? 0 : 1)
    ? [getText('POLYGLOT___LOST_ALTERNATIVES')]
    : [];
};

/**
 * A field of an entity that a view shows may have become an entity itself. Columns that the person has kept from other
 * targets aren't lost.
 */
const listLostColumn = ({ model }: Converted, { refType, refIdPath = [] }: Field): readonly string[] => {
  if (refType !== 'collectionReference' || !isThere(model, refIdPath)) return [];

  const isKeptBack = refIdPath.some((_id, place) => getItemByPath(model, refIdPath.slice(0, place + 1))?.vodaravoOnly);
  return isKeptBack ? [] : [getText('POLYGLOT___LOST_VIEW_FIELDS')];
};

const listLostOfField = (conversion: Converted, field: Field, result: Field): readonly string[] => [
  ...listLostValues(conversion, { category: 'field', item: field, result }),
  ...(field.properties?.length && !result.properties ? [getText('POLYGLOT___LOST_CHILDREN')] : []),
  ...(losesFraction(field, result) ? [getText('POLYGLOT___LOST_FRACTION')] : []),
  // Types are only compared with those of a polyglot model: a derived model is meant to have others.
  ...(isPolyglotTarget(conversion.to) ? listLostType(conversion, field, result) : []),
];

/**
 * Whether a number loses its fraction. One of any precision gets the target's usual precision, which without a scale
 * allows whole numbers only.
 */
const losesFraction = (field: Field, result: Field): boolean =>
  typeOf(field) === 'number' && isBlank(field.precision) && !isBlank(result.precision) && !result.scale;

/** A type is lost if converting it back would give another one. */
const listLostType = (conversion: Converted, field: Field, result: Field): readonly string[] => {
  const { from, to } = conversion;
  if (isTechnicalType(field.type) || isJsonType(from, typeOf(field))) return [];

  const known = getTypesBack(from, to);
  const key = [typeOf(result), result.mode, result.format, result.hasTimeZone].join();
  const back = known.get(key) ?? convertFieldTypes({ from: to, to: from }, [omit(result, ['properties'])])[0] ?? result;
  known.set(key, back);
  const mode = getModes(from, typeOf(field)).find((name) => name === field.mode);
  if (typeOf(back) === typeOf(field) && (!mode || back.mode === mode)) return [];

  return [getText('POLYGLOT___LOST_TYPE', { type: mode ?? typeOf(field), standIn: typeOf(result) })];
};

const getTypesBack = memoizeWith((_from: TargetConfigs, _to: TargetConfigs) => new Map<string, Field>());

const listLostValues = ({ from }: Converted, pair: Pair): readonly string[] => {
  const { category, item } = pair;
  const missing = Object.keys(item).filter(
    (keyword) => !hasArrived(keyword, pair) && tells(getProperty(item, keyword)),
  );
  if (missing.length === 0) return [];

  const presets = getPresets(from, category, item);
  // The application may have named a container's key since.
  const named = category === 'bucket' ? withNamedKey(from, { id: '', name: '', ...presets }) : undefined;
  const isLost = (descriptor: PropertyDescriptor): boolean => {
    const { fieldKeyword: keyword = '', defaultValue } = descriptor;
    const isLike = (usual: unknown): boolean =>
      isEqual(gistOf(getProperty(item, keyword), descriptor), gistOf(usual, descriptor));
    return (
      missing.includes(keyword) &&
      ![undefined, presets?.[keyword], getProperty(named, keyword), defaultValue].some(isLike)
    );
  };
  const describe = ({ fieldKeyword = '', propertyNameFull, fieldName, structure }: PropertyDescriptor): string => {
    const key =
      structure && keyKeywords.includes(fieldKeyword)
        ? 'POLYGLOT___LOST_KEY_DETAILS'
        : ownValue(plainerNames, fieldKeyword);
    return key ? getText(key) : propertyNameFull || fieldName || fieldKeyword;
  };

  return [
    ...new Set(getConfigStructureByItemAndCategory({ target: from, item, category }).filter(isLost).map(describe)),
  ];
};

const keyKeywords = ['primaryKey', 'primaryKeyOptions'];

/** Whether a property was converted, as it is or to another form. */
const hasArrived = (keyword: string, { item, result }: Pair): boolean =>
  [result, ...((result as Field).multipleTypes ?? []), ...(isChoice(result) ? listFields(result) : [])].some(
    (each) => getProperty(each, keyword) !== undefined,
  ) ||
  saidOtherwise.has(keyword) ||
  Object.hasOwn(getProperty(result, 'customProperties') ?? {}, keyword) ||
  (ownValue(standIns, keyword) ?? []).some((standIn) => getProperty(result, standIn)) ||
  // It concerns objects, if a value may be one.
  (keyword === 'additionalProperties' && item.type === 'any') ||
  (keyword === 'format' && formatsOfTypes.includes(String(item[keyword])));

const getPresets = (target: TargetConfigs, category: Category, item: TreeItem) => {
  if (category === 'definitions') return undefined;
  return category === 'field'
    ? target.fieldConfiguration.defaultsValue[typeOf(item)]
    : target.modelConfigJSON[category];
};

/** A value without its empty and disabled parts, and without the ids of its rows. */
const gistOf = (value: unknown, { fieldKeyword = '', structure = [] }: PropertyDescriptor): unknown => {
  // A primary key without further properties is converted to marks on its fields.
  const isPlainKey = (each: unknown, key: string): boolean =>
    keyKeywords.includes(fieldKeyword) &&
    (key === 'compositePrimaryKey' ||
      structure.some((part) => part.fieldKeyword === key && part.defaultValue === each));
  const gist = deepPickBy(value, (each, key) => key !== 'id' && tells(each) && !isPlainKey(each, key));
  const rows = Array.isArray(gist) ? gist.filter(tells) : gist;

  return tells(rows) ? rows : undefined;
};

const tells = (value: unknown): boolean => !isBlank(value) && value !== false && value !== null;

/**
 * Properties that each target writes in its own way (types, sizes, places, links), and samples and notes, which say
 * nothing about the data.
 */
const saidOtherwise: ReadonlySet<string> = new Set([
  ...placeKeys,
  ...relationshipLinkKeys,
  ...'type childType mode subtype synonym physicalType length maxLength hasMaxLength hasTimeZone precision scale'.split(
    ' ',
  ),
  ...'compositePrimaryKey sample sources vodaravoOnly quorvelanStyles'.split(' '),
  ...'refPath $ref refType'.split(' '),
]);

const standIns: Readonly<Record<string, readonly string[]>> = {
  default: ['now'],
  primaryKey: ['partitionKey', 'sortKey'],
  partitionKey: ['primaryKey'],
  sortKey: ['primaryKey'],
  multipleTypes: ['choice'],
  refDescription: ['description'],
};

/** Names for properties whose title is unclear outside of the properties pane. */
const plainerNames: Readonly<Record<string, TextKey>> = {
  selectStatement: 'POLYGLOT___LOST_QUERY',
  multipleTypes: 'POLYGLOT___LOST_FURTHER_TYPES',
};

const formatsOfTypes = ['date', 'time', 'date-time', 'uuid'];
