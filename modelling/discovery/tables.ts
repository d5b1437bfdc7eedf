import type { Entity } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { isBlank, isRecord } from '../../model/objects.ts';
import { relationshipTypes } from '../../model/relationship.ts';
import type { ModelOfTarget } from '../edits/modelOfTarget.ts';
import { checkIsTypeScalar, getParentType, typeOf } from '../fieldTypes/fieldTypes.ts';
import { getNameInDatabase } from '../items/idToNames.ts';
import { findKeyKeyword } from '../keys/setPrimaryKey.ts';
import { getDefinitionByReference, isReference } from '../navigation.ts';
import { resolveEntityReferenceDiff } from '../references/polyglot.ts';
import { checkFieldsAllowRelationshipType } from '../relationships/rules.ts';
import { identifierWords, naturalKeyWords, weakIdentifierWords } from './wordLists.ts';
import { type ColumnName, readColumnName, tokenize, tokenizeTableName } from './words.ts';

/** The properties of an entity that matter for guesses. */
export interface Table {
  readonly id: Id;
  readonly bucketId: Id;
  readonly words: readonly string[];
  /** Its words, joined without separators. */
  readonly name: string;
  /** The columns in the entity itself. */
  readonly columns: readonly Column[];
  /** The columns in its documents and arrays. They may refer to keys, but can't be keys. */
  readonly nested: readonly Column[];
  /** The columns of its primary key. */
  readonly key: readonly Column[];
  /** Whether it has a primary key, even if that consists of fields that aren't columns here. */
  readonly hasKey: boolean;
}

/** A field that holds one value. */
export interface Column extends ColumnName, ColumnType {
  readonly field: Field;
  readonly path: IdPath;
  readonly name: string;
  /** Whether it is written like `id_address`, so that a role comes after the table's name. */
  readonly isIdFirst: boolean;
  /** Stem and ending without separators, which is the same for every spelling. */
  readonly plainName: string;
  readonly identifies: 'surely' | 'perhaps' | undefined;
  readonly isUnique: boolean;
  readonly isInArray: boolean;
  readonly size: number | undefined;
  readonly statistics: Statistics;
}

interface ColumnType {
  /** Only columns of one family can be joined. */
  readonly family: string;
  readonly dataTypeName: string;
  readonly hasIdentifierType: boolean;
  readonly hasUnlikelyType: boolean;
  readonly canBeJoined: boolean;
  readonly canBeKey: boolean;
}

/** Statistics of the data, as far as they are known. */
type Statistics = Readonly<Partial<Record<'nullRatio' | 'uniqueRatio' | 'widthAvg', number>>>;

/**
 * Creates a function that reads entities. It remembers types and names, since a model has few types and many repeated
 * names.
 */
export const createTableReader = (scope: ModelOfTarget): ((entity: Entity) => Table) => {
  const reader = { ...scope, types: new Map(), tokens: new Map() };

  return (entity) => {
    const content = resolveEntityReferenceDiff({ model: scope.model, reference: entity });
    const path = content && content !== entity ? [entity.id, content.id] : [entity.id];
    const fields = content?.properties ?? [];
    const all = readColumns(reader, fields, { path, prefix: findPrefix(reader, fields), words: [], isInArray: false });
    const isOwn = (column: Column): boolean => column.path.length === path.length + 1;
    const words = tokenizeTableName(entity.code || entity.collectionName || content?.name || '');

    return {
      id: entity.id,
      bucketId: entity.bucketId ?? '',
      words,
      name: words.join(''),
      columns: all.filter(isOwn),
      nested: all.filter((column) => !isOwn(column)),
      key: all.filter(({ field }) => isPrimaryKey(field)),
      hasKey: fields.some(isPrimaryKey) || all.some(({ field }) => isPrimaryKey(field)),
    };
  };
};

interface Reader extends ModelOfTarget {
  readonly types: Map<string, ColumnType>;
  readonly tokens: Map<string, readonly string[]>;
}

const isPrimaryKey = (field: Field): boolean =>
  [field.primaryKey, field.compositePrimaryKey, field.partitionKey, field.sortKey].includes(true);

const getTokens = ({ tokens }: Reader, field: Field): readonly string[] => {
  const name = getNameInDatabase(field);
  const words = tokens.get(name) ?? tokenize(name);
  tokens.set(name, words);
  return words;
};

/** Finds a short form of the table's name before all columns: `o_orderkey`, `o_custkey`. */
const findPrefix = (reader: Reader, fields: readonly Field[]): string | undefined => {
  const [prefix = ''] = fields[0] ? getTokens(reader, fields[0]) : [];
  const hasIt = (field: Field) => getTokens(reader, field).length > 1 && getTokens(reader, field)[0] === prefix;

  return prefix.length <= 3 && !identifierWords.has(prefix) && fields.length > 2 && fields.every(hasIt)
    ? prefix
    : undefined;
};

/** The item that contains fields. */
interface Holder {
  readonly path: IdPath;
  /** The words of the nearest item with a name. */
  readonly words: readonly string[];
  readonly isInArray: boolean;
  readonly prefix?: string | undefined;
}

const readColumns = (reader: Reader, fields: readonly Field[], holder: Holder): readonly Column[] =>
  fields.flatMap((field): readonly Column[] => {
    if (field.isPatternField || field.isActivated === false) return [];
    const path = [...holder.path, field.id];
    const own = field.arrayItem || field.subschema || field.choice ? [] : getTokens(reader, field);
    const isInArray = holder.isInArray || field.arrayItem === true;
    if (field.properties?.length)
      return readColumns(reader, field.properties, { path, isInArray, words: own.length > 0 ? own : holder.words });

    const typed = findTyped(reader, field);
    if (!typed || !checkIsTypeScalar(reader.target, typeOf(typed))) return [];
    // An item of `tagIds` is the id of a tag, and so is the `id` in `tag`.
    const isCalledByHolder = own.length === 0 || (own.length === 1 && identifierWords.has(own[0] ?? ''));
    const name = readColumnName(isCalledByHolder ? [...holder.words, ...own] : own.slice(holder.prefix ? 1 : 0));
    const size = typed.length ?? typed.maxLength;

    return [
      {
        field,
        path,
        name: getNameInDatabase(field),
        isIdFirst: own[0] === 'id',
        plainName: name.stem.join('') + name.ending,
        identifies: getCertainty(name),
        isUnique: field.unique === true,
        isInArray,
        size: typeof size === 'number' ? size : undefined,
        statistics: readStatistics(field.discoveryRelationshipsMeta),
        ...name,
        ...getType(reader, field, typed),
      },
    ];
  });

const getCertainty = ({ stem, ending }: ColumnName): Column['identifies'] => {
  if (identifierWords.has(ending)) return 'surely';
  return weakIdentifierWords.has(ending) || naturalKeyWords.has(stem.join('')) ? 'perhaps' : undefined;
};

/**
 * The item that decides the field's type: the definition of a reference, or the one of several types that isn't null.
 */
const findTyped = ({ model }: Reader, field: Field): TreeItem | undefined => {
  const item = isReference(field) ? getDefinitionByReference(field, model, 'shown') : field;
  if (item?.type !== 'multiple') return isReference(item) ? undefined : item;

  return item.multipleTypes?.find((each) => !/null$/i.test(typeOf(each)));
};

const getType = ({ target, types }: Reader, field: Field, typed: TreeItem): ColumnType => {
  const type = typeOf(typed);
  const dataTypeName = [type, typed.mode, typed.format, Number(typed.scale) > 0 && 'fraction']
    .filter(Boolean)
    .join(' ');
  const key = `${field.type} ${dataTypeName}`;
  const known = types.get(key);
  if (known) return known;

  const family = families.find(([, pattern]) => pattern.test(type))?.[0] ?? getParentType(target, type);
  const described = {
    dataTypeName,
    family: /^(number|integer|long)$/.test(family) ? 'numeric' : family,
    hasIdentifierType: /objectId|uuid|guid|uniqueidentifier/i.test(dataTypeName),
    hasUnlikelyType: /date|time|fraction|float|real|money|bool|\bbit\b|lob\b|xml|json\b/i.test(dataTypeName),
    canBeJoined: checkFieldsAllowRelationshipType({
      target,
      fields: [typed],
      relationshipType: relationshipTypes.foreignKey,
    }),
    canBeKey: findKeyKeyword({ target, field, place: 0 }) !== undefined,
  };
  types.set(key, described);
  return described;
};

/** Replaces the target's own families: plugins count dates as texts, and JSON in a column must be separate. */
const families: readonly (readonly [string, RegExp])[] = [
  ['date', /date|time/i],
  ['numeric', /^jsonNumber$/],
  ['string', /^jsonString$/],
];

const readStatistics = (given: unknown): Statistics =>
  isRecord(given) && !isBlank(given)
    ? Object.fromEntries(Object.entries(given).filter(([, value]) => Number.isFinite(value) && Number(value) >= 0))
    : noStatistics;

const noStatistics: Statistics = {};
