/*
 * Runs rules over the objects of a model and turns their violations into rows of a report. A
 * generator walks the model and hands out subjects, which carry the object together with its
 * container, entity and path of names. The verification tests each subject against the rules that
 * fit its type, converts failures to flat rows of text and sorts them by ids. Writing the report
 * is a separate step that takes these rows, so callers can also use them directly.
 */
import { getRuleName } from './ruleNames.ts';
import type { Breathe } from '../../common/breathe.ts';
import { writeCsv } from '../../common/csv.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { AnyItem } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { isChoice, isSubschema } from '../../modelling/fieldTypes/fieldTypes.ts';
import { resolveEntity } from '../jsonSchema/findDefinition.ts';
import { builtInRules } from './builtInRules.ts';
import { getGlossaryReportData, type Glossary } from './glossary.ts';
import { getBusinessName, ruleGroups, type ObjectType, type Rule, type Subject } from './rule.ts';
import { findPropRuleOfEntity, type PropertyRule } from './ruleFiles.ts';

/**
 * Target, model and glossary pass unchanged into each subject, while the other members steer the
 * run itself.
 */
export interface Verification {
  readonly target: TargetConfigs;
  readonly model: Model;
  /** The rules with the chosen options. */
  readonly rules?: readonly Rule[];
  readonly glossary?: Glossary | undefined;
  /**
   * Consulted for fields alone. Other objects get no property rule.
   */
  readonly propertyRules?: ReadonlyMap<string, PropertyRule> | undefined;
  readonly breathe: Breathe;
}

/**
 * The order here is that of the columns in the written report. The row type derives from this list
 * too, so a new column must also be filled in toRow to compile.
 */
const columns = [
  'severity',
  'ruleGroup',
  'Broken rule',
  'details',
  'objectType',
  'modelName',
  'containerName',
  'entityName',
  'relationshipName',
  'attribName',
  'businessName',
  'technicalName',
  'glossTermBusName',
  'glossTermTechName',
  'glossSynonyms',
  'ruleKeyword',
  'modelGUID',
  'containerGUID',
  'entityGUID',
  'relationshipGUID',
  'attribGUID',
] as const;

export type ReportRow = Readonly<Record<(typeof columns)[number], string>>;

/** Returns a row for each rule that an object violates, ordered by the places of the objects. */
export const verifyModel = async ({
  rules = builtInRules,
  propertyRules,
  breathe,
  ...scope
}: Verification): Promise<readonly ReportRow[]> => {
  // The types of a rule take precedence over those of its group, and an unchecked rule is not run.
  const shouldValidate = ({ checked, types, ruleGroup }: Rule, type: ObjectType) =>
    checked && (types ?? ruleGroups[ruleGroup]).includes(type);
  const rows: ReportRow[] = [];
  for (const object of listObjects(scope)) {
    // Awaited once per object, before its rules run.
    await breathe();
    const propRule =
      propertyRules && object.type === 'field'
        ? findPropRuleOfEntity(propertyRules, getBusinessName(object))
        : undefined;
    const subject = { ...object, propRule };
    for (const rule of rules) {
      // A rule that doesn't apply gives true here, just like one that is met. A text becomes the
      // details, such as "one = two". With false or an empty text, the details are the input value
      // of the rule, or empty if it has none, even though validate was given 0 then.
      const verdict = !shouldValidate(rule, subject.type) || rule.validate(subject, rule.inputValue ?? 0);
      if (verdict !== true) rows.push(toRow(subject, rule, verdict || (rule.inputValue?.toString() ?? '')));
    }
  }
  // The sort is stable, so several rows of one object stay in the order of the rules.
  return rows.toSorted(compareRows);
};

/**
 * Without any rows, the header is still written.
 */
export const writeReport = (rows: readonly ReportRow[]): string =>
  writeCsv([columns, ...rows.map((row) => columns.map((column) => row[column]))]);

type Scope = Pick<Subject, 'target' | 'model' | 'glossary'>;

/**
 * The fields of a polyglot entity are checked in the entities that show them, and those of other files in these files.
 */
function* listObjects(scope: Scope): Generator<Subject> {
  const { model } = scope;
  const getContainer = ({ bucketId }: AnyItem) => indexById(model.buckets).get(String(bucketId));

  yield { ...scope, type: 'model', item: model };
  for (const item of model.buckets ?? []) yield { ...scope, type: 'bucket', item, container: item };
  // Graph connections have no type here, so they yield no subject of their own, but their fields
  // are still checked.
  const owners = [
    ['collection', model.collections],
    ['view', model.views],
    [undefined, model.graphConnections],
  ] as const;
  for (const [type, items = []] of owners) {
    for (const stored of items) {
      const entity: AnyItem = resolveEntity(stored, model);
      // The container is that of the stored item, not of the entity to which it resolves.
      const place = { ...scope, container: getContainer(stored), entity };
      if (type) yield { ...place, type, item: entity };
      yield* listFields(place, entity);
    }
  }
  // These fields have neither container nor entity. With those ids empty, their rows sort ahead of
  // the rows of containers.
  if (model.definitions) yield* listFields(scope, model.definitions);
  for (const item of model.relationships ?? []) yield { ...scope, type: 'relationship', item };
  for (const item of model.decorativeSymbols ?? [])
    yield { ...scope, type: 'decorativeSymbol', item, container: getContainer(item) };
}

/** Fields with names of their own. Choices, items of arrays and the fields that a view only shows have none. */
function* listFields(place: Omit<Subject, 'type' | 'item'>, parent: AnyItem): Generator<Subject> {
  for (const item of [...(parent.properties ?? []), ...(parent.definitions?.properties ?? [])]) {
    // Items that fail this test aren't reported, but the walk still descends into them.
    const isNamed = Boolean(item.name || item.code) && !isChoice(item) && !isSubschema(item);
    // An unnamed item passes on the path of its parent: a field "price" in an unnamed item below
    // "lines" is reported as "lines.price".
    const below = isNamed ? { ...place, names: [...(place.names ?? []), item.name || (item.code ?? '')] } : place;
    if (isNamed) yield { ...below, type: 'field', item };
    yield* listFields(below, item);
  }
}

const objectTypes = {
  model: 'model',
  bucket: 'container',
  collection: 'entity',
  view: 'view',
  field: 'attribute',
  relationship: 'relationship',
  decorativeSymbol: 'annotation',
} as const;

/**
 * Values that an object lacks become empty texts, which the ordering of rows relies on.
 */
const toRow = (subject: Subject, rule: Rule, details: string): ReportRow => {
  const { severity, ruleGroup, ruleKeyword } = rule;
  const { item, type, model, container, entity, names = [], glossary } = subject;
  const businessName = getBusinessName(subject);
  return {
    severity,
    ruleGroup,
    'Broken rule': getRuleName(subject.target, rule),
    ruleKeyword,
    details,
    objectType: objectTypes[type],
    modelName: model.modelName,
    containerName: container?.name ?? '',
    entityName: String(entity?.collectionName ?? entity?.name ?? ''),
    relationshipName: type === 'relationship' ? businessName : '',
    attribName: names.join('.'),
    businessName,
    technicalName: String(item.code ?? ''),
    ...getGlossaryReportData(glossary, businessName),
    modelGUID: model.id,
    containerGUID: container?.id ?? '',
    entityGUID: entity?.id ?? '',
    relationshipGUID: type === 'relationship' ? item.id : '',
    attribGUID: type === 'field' ? item.id : '',
  };
};

/**
 * Goes from the outside in. An object has empty ids for the levels below it, so its own rows come
 * before those of its contents.
 */
const orderColumns = ['modelGUID', 'containerGUID', 'entityGUID', 'relationshipGUID', 'attribGUID'] as const;

const compareRows = (left: ReportRow, right: ReportRow): number => {
  // The first differing id decides. Ids are compared as texts, so "b10" would come before "b2".
  const column = orderColumns.find((each) => left[each] !== right[each]);
  return column ? (left[column] < right[column] ? -1 : 1) : 0;
};
