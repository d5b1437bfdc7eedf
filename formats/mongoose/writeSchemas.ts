import { compileExpression } from '../../common/compileExpression.ts';
import { shortenList } from '../../common/shortenList.ts';
import { getText } from '../../config/texts/getText.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { getProperty, isBlank, pick, textOf } from '../../model/objects.ts';
import { getName, getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { convertMultipleToRegularField } from '../../modelling/convert/multipleTypes.ts';
import { isReference } from '../../modelling/navigation.ts';
import { readTruth } from '../../modelling/fieldTypes/defaultValues.ts';
import { groupChildren } from '../jsonSchema/children.ts';
import { findDefinition } from '../jsonSchema/findDefinition.ts';
import { getStandardType } from '../jsonSchema/standardTypes.ts';
import { deleteWrongValues, toFullNumber } from '../jsonSchema/validValues.ts';
import { commentLines } from '../writing/comments.ts';
import { call, code, isOff, offWhen, print, statement } from '../writing/javaScript.ts';
import type { ScriptJob } from '../writing/writer.ts';
import { splitKinds } from './discriminators.ts';

type Values = Readonly<Record<string, unknown>>;

/** The differences between libraries that describe documents by `new Schema({ name: { type: String } })`. */
export interface SchemaDialect {
  /** The library's type for a field without children, with its options. Nothing for "any". */
  readonly describeScalar: (field: TreeItem, jsonType: string | undefined) => Values | undefined;
  /** How a field is required, if the library would refuse more than a missing value otherwise. */
  readonly writeRequired?: (field: TreeItem, values: Values) => unknown;
  /** Whether the library has a type for documents of which only a pattern for the names is known. */
  readonly hasMaps?: boolean;
  /** Whether a field of any type may be null. */
  readonly takesNull?: boolean;
  /** Whether a schema may have others for some of its documents, which a field tells apart. */
  readonly hasDiscriminators?: boolean;
  /** Whether the library would store an empty list where a document has none. */
  readonly fillsLists?: boolean;
  /** Whether a document without a schema of its own is there in each new one. */
  readonly hasParts?: boolean;
  /** Names with another meaning in the library. Such a field becomes a comment, and isn't validated. */
  readonly unfitName?: RegExp;
  /** The options of a schema inside of another. */
  readonly getInnerOptions?: (item: TreeItem) => Values;
  /** Whether such a schema can't have other options beside it. */
  readonly isInnerBare?: boolean;
}

export interface WrittenSchemas {
  /** The name of the constant with the entity's schema. */
  readonly name: string;
  /**
   * The constants for definitions of documents and arrays, each behind those that it uses, and then the entity's own.
   */
  readonly statements: readonly string[];
}

export const writeSchemas = (
  job: ScriptJob,
  entity: Entity,
  { dialect, options }: { readonly dialect: SchemaDialect; readonly options?: Values },
): WrittenSchemas => {
  const writing: Writing = {
    ...job,
    root: entity,
    dialect,
    constants: new Map(),
    taken: new Set(),
    statements: [],
    reduced: new Set(),
    above: [],
  };
  const name = claimName(writing, entity.collectionName);
  const statements = writeWithKinds(writing, entity, { name, options });

  const names = shortenList([...writing.reduced]).join(', ');
  const notes = names ? [commentLines(getText('SCRIPTS___NO_ALTERNATIVES', { names }))] : [];
  return { name, statements: [...notes, ...writing.statements, ...statements] };
};

/** A constant with the schema, and the schemas of its discriminators, which the library wants to have the same options. */
const writeWithKinds = (
  writing: Writing,
  item: TreeItem,
  { name, options }: { readonly name: string; readonly options: Values | undefined },
): readonly string[] => {
  const { plain, key, kinds } = writing.dialect.hasDiscriminators ? splitKinds(item) : { plain: item, kinds: [] };
  const isOpen = kinds.length > 0 && [plain, ...kinds.map((kind) => kind.item)].some((each) => isOpenIn(writing, each));
  const shared = isOpen ? { strict: false } : undefined;
  const all = { ...options, ...(key !== undefined && key !== '__t' && { discriminatorKey: key }), ...shared };
  return [
    `const ${name} = ${print(writeSchema(writing, plain, all))};`,
    ...kinds.map((kind) =>
      statement(
        `${name}.discriminator`,
        kind.name,
        writeSchema(writing, kind.item, shared),
        ...(kind.value === kind.name ? [] : [{ value: kind.value }]),
      ),
    ),
  ];
};

const isOpenIn = (writing: Writing, item: TreeItem): boolean =>
  listMembers(writing, item).some(
    (field) => field.isPatternField || writing.dialect.unfitName?.test(getNameInDatabase(field)),
  );

interface Writing extends Pick<ScriptJob, 'target' | 'model'> {
  readonly root: Entity;
  readonly dialect: SchemaDialect;
  /** The constants by definition. Nothing for one that is being written. */
  readonly constants: Map<TreeItem, Values | undefined>;
  readonly taken: Set<string>;
  readonly statements: string[];
  /** The names of documents and fields with alternatives that a schema can't tell apart. */
  readonly reduced: Set<string>;
  /** The nearest name, since the items of lists have none. */
  readonly nameAbove?: string | undefined;
  /** The ids of the fields that are being written. An alternative may lead back to one of them. */
  readonly above: readonly Id[];
}

const claimName = ({ taken }: Writing, text: string): string => {
  const stem = `${text.replace(/[^\p{ID_Continue}$]+/gu, '_').replace(/^(?![\p{ID_Start}_$])/u, '_')}Schema`;
  let name = stem;
  for (let count = 2; taken.has(name); count += 1) name = `${stem}${count}`;
  taken.add(name);
  return name;
};

const writeSchema = (writing: Writing, item: TreeItem, options: Values | undefined): unknown => {
  const { paths, isOpen } = writePaths(writing, item);
  // Without this option, fields that aren't in the schema would be lost when a document is saved.
  const all = { ...options, ...(isOpen && { strict: false }) };

  return isBlank(all) ? call('new Schema', paths) : call('new Schema', paths, all);
};

const writePaths = (writing: Writing, item: TreeItem) => {
  noteAlternatives(writing, item);
  const members = listMembers(writing, item);
  const named = members.filter(({ isPatternField }) => !isPatternField);
  const paths = new Map(
    named.map((field) => {
      const name = getNameInDatabase(field);
      return [name, offWhen(writing.dialect.unfitName?.test(name) === true, writePath(writing, field))];
    }),
  );
  return { paths, isOpen: named.length < members.length || [...paths.values()].some(isOff) };
};

const noteAlternatives = ({ target, reduced, nameAbove = '' }: Writing, item: TreeItem): void => {
  const isReduced = ({ choice, properties = [] }: Field): boolean =>
    choice === 'not' ? properties.length > 0 : choice !== 'allOf' && properties.length > 1;
  if (item.type === 'multiple' || groupChildren(target, item).choices.some(isReduced))
    reduced.add(getName(item) || nameAbove);
};

/** The libraries have no alternatives, so a document gets the fields of all of them. */
const listMembers = (writing: Writing, item: TreeItem, entered = new Set<Id>()): readonly Field[] => {
  if (isReference(item)) {
    const definition = findDefinition(item, writing);
    return definition && !entered.has(definition.id)
      ? listMembers(writing, definition, entered.add(definition.id))
      : [];
  }

  const { named, choices } = groupChildren(writing.target, item);
  const offered = choices.flatMap(({ choice, properties = [] }) =>
    (choice === 'not' ? [] : properties)
      .flatMap((alternative) => listMembers(writing, alternative, entered))
      .map((field) => ({ field, isSure: choice === 'allOf' })),
  );
  const all = [...named.map((field) => ({ field, isSure: true })), ...offered];

  return [...Map.groupBy(all, ({ field }) => getNameInDatabase(field)).values()].flatMap((same) =>
    joinAlike(writing, same),
  );
};

interface Member {
  readonly field: Field;
  /** Whether every document has to be so, and not only those of one alternative. */
  readonly isSure: boolean;
}

/** One field for those of the same name in several alternatives. It takes what any of them takes. */
const joinAlike = ({ target }: Writing, same: readonly Member[]): readonly Field[] => {
  const sure = same.find(({ isSure }) => isSure)?.field;
  const first = sure ?? same[0]?.field;
  if (!first) return [];
  const joined = sure ?? { ...first, required: false };
  if (same.length === 1) return [joined];

  if (same.some(({ field }) => field.type !== first.type)) return [{ ...joined, type: 'any', properties: [] }];
  if (!isReference(first) && getStandardType(target, first).type === 'object') {
    const properties = same.map(({ field, isSure }, place): Field => {
      const choice = isSure ? 'allOf' : 'anyOf';
      return { id: `${first.id} ${place}`, type: 'choice', choice, properties: [field] };
    });
    return [{ ...joined, properties }];
  }
  if (sure && !sure.properties?.length) return [sure];

  const isCommon = (keyword: string): boolean =>
    new Set(same.map(({ field }) => printWithoutIds(getProperty(field, keyword)))).size === 1;
  const values = same.map(({ field }) => getProperty(field, 'enum'));
  return [
    {
      ...pick(joined, ['id', 'name', 'type', 'required', ...Object.keys(joined).filter(isCommon)]),
      ...(values.every(Array.isArray) && { enum: [...new Set(values.flat())] }),
    } as Field,
  ];
};

const printWithoutIds = (value: unknown): string | undefined =>
  JSON.stringify(value, (key, member: unknown) => (key === 'id' ? undefined : member));

const mixed = { type: code('Schema.Types.Mixed') };

/** A path always has a `type`, so that a field can have the name "type" itself. */
const writePath = (around: Writing, field: TreeItem): unknown => {
  if (around.above.includes(field.id)) return mixed;
  const nameAbove = getName(field) || around.nameAbove;
  const writing = { ...around, above: [...around.above, field.id], nameAbove };
  const isAlwaysThere = field.quorvelanMeta?.isAlwaysThere === true && !field.arrayItem;
  if (isAlwaysThere && writing.dialect.hasParts && isDocument(writing, field)) {
    const { paths, isOpen } = writePaths(writing, field);
    if (paths.size > 0 && !isOpen) return paths;
  }
  const { schema, ...values } = describe(writing, deleteWrongValues(writing, field));
  if (schema && writing.dialect.isInnerBare) return schema;

  // The library counts null as missing.
  const isRequired = field.required === true && !field.arrayItem && !mayBeNull(field);
  const ownDefault = isReference(field) && !isBlank(field.default) && { default: field.default };
  const required = isRequired ? (writing.dialect.writeRequired?.(field, values) ?? true) : undefined;
  const isEmptied =
    writing.dialect.fillsLists && !isRequired && !isAlwaysThere && !field.arrayItem && isList(writing, field);
  const isNulled = writing.dialect.takesNull && field.default === null && mayBeNull(field);
  if (isNulled) return { type: schema, ...values, default: null };
  return { type: schema, ...values, ...(isEmptied && { default: code('undefined') }), ...ownDefault, required };
};

const isDocument = ({ target }: Writing, field: TreeItem): boolean =>
  !isReference(field) && getStandardType(target, field).type === 'object';

const isList = (writing: Writing, field: TreeItem): boolean => {
  const definition = isReference(field) ? findDefinition(field, writing) : field;
  return definition !== undefined && getStandardType(writing.target, definition).type === 'array';
};

/** The only kind of values that a field takes besides null. */
const withoutNull = (field: TreeItem): TreeItem => {
  const isValue = ({ type }: TreeItem): boolean => type !== 'null';
  const choice = field.properties?.find((each) => /^(?:any|one)Of$/.test(each.choice ?? ''));
  const [value, ...others] = (choice?.properties ?? field.multipleTypes ?? []).filter(isValue);
  if (!mayBeNull(field) || !value || others.length > 0) return field;
  return choice ? { ...value, ...pick(field, ['name', 'code']) } : convertMultipleToRegularField(field as Field, value);
};

const mayBeNull = (field: TreeItem): boolean =>
  [field, ...(field.multipleTypes ?? [])].some(({ type }) => type === 'null');

/** A document has a `schema`, and everything else a `type`. */
const describe = (writing: Writing, field: TreeItem): Values => {
  if (isReference(field)) return describeReference(writing, field);
  const { target, dialect } = writing;
  const value = dialect.takesNull ? withoutNull(field) : field;
  if (value !== field) return describe(writing, value);
  const { type } = getStandardType(target, field);
  if (type !== 'object') noteAlternatives(writing, field);
  if (field.type === 'multiple') return mixed;

  if (type === 'array') {
    const { items, choices } = groupChildren(target, field);
    const [only] = items.length === 1 && choices.length === 0 ? items : [];
    return { type: [only ? writePath(writing, only) : mixed] };
  }
  if (type !== 'object') return dialect.describeScalar(field, type) ?? mixed;

  // The fields of a database reference begin with "$", which isn't allowed in a path.
  const members = listMembers(writing, field);
  const [only, ...others] = members;
  if (dialect.hasMaps && only?.isPatternField && others.length === 0)
    return { type: code('Map'), of: writePath(writing, { ...only, required: false }) };
  const isOpen = field.dbRef || members.every(({ isPatternField }) => isPatternField);
  if (isOpen) return mixed;
  const takesOthers = field.additionalProperties === true && { strict: false };
  return { schema: writeSchema(writing, field, { ...dialect.getInnerOptions?.(field), ...takesOthers }) };
};

/** Documents and arrays are written once, since definitions that share others would multiply. */
const describeReference = (writing: Writing, reference: TreeItem): Values => {
  const { constants, statements } = writing;
  const definition = findDefinition(reference, writing);
  if (!definition) return mixed;
  // A constant can't be used inside of itself.
  if (constants.has(definition)) return constants.get(definition) ?? mixed;

  constants.set(definition, undefined);
  const described = describe(writing, deleteWrongValues(writing, definition));
  const key = described['schema'] ? 'schema' : Array.isArray(described['type']) ? 'type' : undefined;
  const name = key && !isReference(definition) ? claimName(writing, getNameInDatabase(definition)) : undefined;
  const used = key && name ? { [key]: code(name) } : described;
  if (key && name) statements.push(`const ${name} = ${print(described[key])};`);
  constants.set(definition, used);
  return used;
};

/** The pattern as a literal. Nothing if JavaScript can't read it. Classes of letters need the flag for Unicode. */
export const writePattern = (pattern: unknown): unknown => {
  const source = textOf(pattern) ?? '';
  const expression = source ? compileExpression(source, /\\[pPu]\{/.test(source) ? 'u' : '') : undefined;

  return expression && code(String(expression));
};

/** The properties pane stores what a person types as text. */
export const toValueOfType = (value: unknown, jsonType: string | undefined): unknown => {
  if (isBlank(value)) return value === '' && jsonType === 'string' ? value : undefined;
  if (Array.isArray(value)) return value.map((item) => toValueOfType(item, jsonType) ?? item);
  if (jsonType === 'boolean') return readTruth(value) ?? false;
  return jsonType === 'number' || jsonType === 'integer' ? toFullNumber(value) : value;
};
