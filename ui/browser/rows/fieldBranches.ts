import { memoize, memoizeWith, rememberLastTwo } from '../../../common/memoize.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Definitions, Field, TreeItem } from '../../../model/field.ts';
import type { Id, IdPath } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import { isSamePath } from '../../../modelling/itemPaths.ts';
import { isInPrimaryKey } from '../../../modelling/keys/keyMarks.ts';
import { getFieldHolder } from '../../../modelling/references/chains.ts';
import { isReference } from '../../../modelling/navigation.ts';
import { resolveEntityReferenceDiff, withOwnDefinitionsOf } from '../../../modelling/references/polyglot.ts';
import { getMostFields, getUnfoldingDepth } from '../../../modelling/references/unfoldingDepth.ts';
import { measureItem } from '../../../modelling/labels/measureItem.ts';
import type { Branch, KeptBranches } from './growRows.ts';
import type { RowTest } from './treeRow.ts';
import type { Scope } from './treeScope.ts';

export interface FieldsOf {
  readonly model: Model;
  /** The entity, view or definition whose fields they are. */
  readonly holder: TreeItem;
  /** Where the fields stand: the path of what holds them. */
  readonly path: IdPath;
  readonly sortPrimaryKeysToTop?: boolean;
}

/** The fields of an item in its own order, each with those below it. */
export const getFieldBranches = (
  { model, holder, path, sortPrimaryKeysToTop }: FieldsOf,
  passes?: RowTest,
): readonly Branch[] => {
  const place = { ...getSurroundings(model, findOwner(model, path)), holder, path, passed: [] };
  const branches = getBranches(place, holder.properties, passes);

  return sortPrimaryKeysToTop ? sortPrimaryKeys(branches, model) : branches;
};

const findOwner = ({ collections }: Model, path: IdPath): Entity | undefined =>
  indexById(collections).get(path[0] ?? '');

export type DefinitionBlock = 'definitions' | 'externalDefinitions';

/** The same for the definitions of the model, whose rows are only made when somebody looks at them. */
export const getDefinitionBranches = ({ model, keptWith }: Scope, key: DefinitionBlock): KeptBranches => {
  const { id = '', properties: sources = [] } = model[key] ?? {};

  return {
    sources,
    above: [model.id, id],
    // Each row knows its place among the others.
    getScope: (source) => keptWith[measureItem(source).shows === 'entities' ? 'entities' : 'definitions'],
    getLength: (source) => countFieldRows(model, source, [source as Field]),
    create: createDefinitionBranch[key],
  };
};

const createFrom =
  (key: DefinitionBlock): KeptBranches['create'] =>
  ({ model }, source) => {
    const holder = model[key] ?? { id: '' };
    const place = { ...getSurroundings(model, source), holder, path: [model.id, holder.id], passed: [] };
    return getFieldBranch(place, source as Field, holder.properties?.indexOf(source as Field) ?? 0);
  };

const createDefinitionBranch: Readonly<Record<DefinitionBlock, KeptBranches['create']>> = {
  definitions: createFrom('definitions'),
  externalDefinitions: createFrom('externalDefinitions'),
};

/** The keys first, all else as it was. */
const sortPrimaryKeys = (branches: readonly Branch[], model: Model): readonly Branch[] => {
  const isKey = ({ item }: Branch): boolean => isInPrimaryKey(item as Field, model);

  return [true, false].flatMap((wanted) => branches.filter((branch) => isKey(branch) === wanted));
};

/** What the fields of an entity or a definition may show. */
interface Surroundings {
  readonly model: Model;
  /** The entity whose own definitions the fields may refer to. */
  readonly entity: Entity | undefined;
  /** The number of fields to show below each reference at most. */
  readonly mostFields: number;
}

/**
 * As long as no definition changes, the fields of most items have the same surroundings. So an edit leaves what is known
 * of them as it is, and rows that nobody has looked at don't keep the whole model as it was before.
 */
const getSurroundings = (model: Model, owner: TreeItem | undefined): Surroundings => {
  const entity = owner && findOwner(model, [owner.id]);
  const mostFields = getMostFields(model);
  const showsOthers = !owner || isReference(owner) || measureItem(owner).shows === 'entities';
  if (showsOthers || model.vodaravoDefinitions?.properties?.length) return { model, entity, mostFields };

  const definitionsOnly = getDefinitionsOnly(model.id, model.definitions, model.externalDefinitions);
  // Most entities have an empty block of them.
  return entity?.definitions?.properties?.length
    ? { ...withOwnDefinitions(entity.definitions, entity.id, definitionsOnly), mostFields }
    : { model: definitionsOnly, entity: undefined, mostFields };
};

const getDefinitionsOnly = rememberLastTwo(
  (id: Id, definitions: Definitions | undefined, externalDefinitions: Definitions | undefined): Model => ({
    id,
    appTarget: '',
    modelName: '',
    definitions,
    externalDefinitions,
  }),
);

const withOwnDefinitions = memoizeWith((definitions: Definitions, id: Id, model: Model) => {
  const entity: Entity = { id, collectionName: '', definitions };
  return { model: { ...model, collections: [entity] }, entity };
});

/** How many rows these fields have, without making any: where definitions refer to each other, there are millions. */
export const countFieldRows = (model: Model, owner: TreeItem, fields: readonly Field[] = []): number =>
  countRows({ ...getSurroundings(model, owner), passed: [] }, fields);

type CountedPlace = Surroundings & Pick<FieldPlace, 'passed' | 'depth'>;

const countRows = (place: CountedPlace, fields: readonly Field[] = []): number => {
  let count = fields.length;
  for (const field of fields) {
    const shown = isReference(field) ? findShown(place, field) : undefined;
    if (shown) count += countShown(place, shown);
    else if (field.properties?.length) count += countRows(place, field.properties);
  }
  return count;
};

/** What a reference shows below itself. */
interface Shown {
  readonly path: IdPath;
  readonly definition: TreeItem;
  readonly holder: TreeItem;
  /** The ids that lead from the definition to what holds the fields. */
  readonly ids: IdPath;
  /** How many rows there are below a reference that isn't itself below another one. */
  count?: number;
}

/** Kept by the definition's id, since thousands of references may lead to the same few. */
const knownShown = memoize((_model: Model) => new Map<Id, Shown>());

const findShown = ({ model, entity }: Surroundings, reference: Field): Shown | undefined => {
  const { refIdPath: path = [], referenceDiff } = reference;
  const id = path.at(-1);
  const surroundings = withOwnDefinitionsOf(model, reference, entity);
  const known = id === undefined ? undefined : knownShown(surroundings).get(id);
  if (known && !referenceDiff && isSamePath(known.path, path)) return known;

  const definition = resolveEntityReferenceDiff({ model: surroundings, reference });
  if (!definition) return undefined;
  const shown = { path, definition, ...getFieldHolder(model, definition) };
  // Differences belong to one reference.
  if (id !== undefined && !referenceDiff) knownShown(surroundings).set(id, shown);
  return shown;
};

const countShown = (place: CountedPlace, shown: Shown): number => {
  const { model, mostFields, passed } = place;
  const { definition, holder } = shown;
  if (passed.length === 0 && shown.count !== undefined) return shown.count;

  const { depth = getUnfoldingDepth(model, definition, mostFields) } = place;
  if (passed.length >= depth || passed.includes(holder.id)) return 0;
  const count =
    passed.length + 1 === depth
      ? countOwnRows(holder, model)
      : countRows({ ...place, passed: [...passed, holder.id], depth }, holder.properties);
  if (passed.length === 0) shown.count = count;
  return count;
};

/** The number of rows of a definition whose references show nothing: it is the same wherever the definition stands. */
const countOwnRows = memoizeWith((holder: TreeItem, model: Model): number =>
  countRows({ model, entity: undefined, mostFields: 0, passed: [holder.id], depth: 1 }, holder.properties),
);

/** Whether a field or any row below it may pass. Asked of a definition once, and not of each row that shows it. */
const mayFieldHold = (place: SearchedPlace, field: Field, index: number, passes: RowTest): boolean => {
  const { model, mostFields, holder, passed } = place;
  const shown = isReference(field) ? findShown(place, field) : undefined;
  const category = shown ? 'referenceRoot' : getCategory(field, passed);
  if (passes({ category, item: field, selection: { category, path: [] }, holderId: holder.id, place: index }))
    return true;
  if (!shown) return mayFieldsHold(place, field.properties, passes);

  const { definition, holder: content } = shown;
  const { depth = getUnfoldingDepth(model, definition, mostFields) } = place;
  if (passed.length >= depth) return false;
  const known = getKnownAnswers(passes)(place.entity ?? model);
  const answers = known.get(content) ?? new Map<number, boolean>();
  known.set(content, answers);
  const left = depth - passed.length;
  const answer = answers.get(left);
  if (answer !== undefined) return answer;

  // While the search is below, a reference that leads back here finds nothing new.
  answers.set(left, false);
  const below = { ...place, holder: content, passed: [...passed, content.id], depth };
  const found = mayFieldsHold(below, content.properties, passes);
  answers.set(left, found);
  return found;
};

/** Whether one of the fields of an item may, or any row below it. */
export const mayHoldField = ({ model, holder, path }: FieldsOf, passes: RowTest): boolean =>
  mayFieldsHold({ ...getSurroundings(model, findOwner(model, path)), holder, passed: [] }, holder.properties, passes);

const mayFieldsHold = (place: SearchedPlace, fields: readonly Field[] = [], passes: RowTest): boolean =>
  fields.some((field, index) => mayFieldHold(place, field, index, passes));

type SearchedPlace = Omit<FieldPlace, 'path'>;

/**
 * The answers by definition, for each set of definitions that it is read in, and by how many more levels may follow.
 */
const getKnownAnswers = memoize((_passes: RowTest) =>
  memoize((_surroundings: object) => new Map<TreeItem, Map<number, boolean>>()),
);

interface FieldPlace extends Surroundings {
  /** The entity, view or definition whose fields they are, and their path. */
  readonly holder: TreeItem;
  readonly path: IdPath;
  /** The definitions that the references above lead through. One that refers to itself would go on for ever. */
  readonly passed: readonly Id[];
  /** How many definitions may be nested in one another. The outermost one decides. */
  readonly depth?: number;
}

const getBranches = (place: FieldPlace, fields: readonly Field[] = [], passes?: RowTest): readonly Branch[] => {
  const branches: Branch[] = [];
  for (const [index, field] of fields.entries()) {
    if (!passes || mayFieldHold(place, field, index, passes)) branches.push(getFieldBranch(place, field, index));
  }
  return branches;
};

const getFieldBranch = (place: FieldPlace, field: Field, index: number): Branch => {
  const { model, mostFields, holder, passed } = place;
  const path = [...place.path, field.id];
  const row = { item: field, path, holderId: holder.id, place: index };
  const grow = (from: FieldPlace, fields: readonly Field[]) => (passes?: RowTest) => getBranches(from, fields, passes);

  const shown = isReference(field) ? findShown(place, field) : undefined;
  if (shown) {
    const { definition, holder: content, ids } = shown;
    const { depth = getUnfoldingDepth(model, definition, mostFields) } = place;
    const children = passed.length >= depth || passed.includes(content.id) ? [] : (content.properties ?? []);
    const below = { ...place, path: [...path, ...ids], passed: [...passed, content.id], depth };
    return {
      ...row,
      category: 'referenceRoot',
      selection: { category: 'referenceRoot', path: [...path, definition.id] },
      getChildren: grow(below, children),
      countBelow: () => countShown(place, shown),
      mayHold: (passes) => mayFieldHold(place, field, index, passes),
    };
  }

  const category = getCategory(field, passed);
  const { properties } = field;
  return {
    ...row,
    category,
    selection: { category, path },
    ...(properties?.length && {
      getChildren: grow({ ...place, path }, properties),
      countBelow: () => countRows(place, properties),
      mayHold: (passes: RowTest) => mayFieldHold(place, field, index, passes),
    }),
  };
};

const getCategory = ({ isPatternField }: Field, passed: readonly Id[]): 'reference' | 'patternField' | 'field' =>
  passed.length > 0 ? 'reference' : isPatternField ? 'patternField' : 'field';
