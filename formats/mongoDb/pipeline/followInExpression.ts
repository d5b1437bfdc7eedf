import { mapValues } from '../../../common/records.ts';
import { isRecord, listRows, ownValue, recordOrEmpty, textOf } from '../../../model/objects.ts';
import { follow, getBelow, join, noPaths, type Paths, putAt, UnclearRename, withKeys } from './paths.ts';
import type { Stage } from './shape.ts';

export interface Scope {
  /** Of the documents that come in. */
  readonly paths: Paths;
  /** What the variables hold, by their names without the dollar signs. */
  readonly variables: ReadonlyMap<string, Paths>;
  /** Whether the query has this name in it, in whatever way. */
  readonly isMentioned: (name: string) => boolean;
}

/** Whether these documents have a field under another name that the query knows by its old one. */
export const hasRenamed = ({ isMentioned }: Pick<Scope, 'isMentioned'>, paths: Paths = noPaths): boolean =>
  [...paths].some(([old, now]) => old !== now && isMentioned(old.slice(old.lastIndexOf('.') + 1)));

/** An expression with the names that hold now, and the fields of the documents that it gives. */
export interface Followed {
  readonly value: unknown;
  readonly paths?: Paths | undefined;
}

export const followInExpression = (scope: Scope, expression: unknown): Followed => {
  if (typeof expression === 'string') return followLink(scope, expression);
  if (Array.isArray(expression)) {
    const items = expression.map((item) => followInExpression(scope, item));
    return { value: items.map(({ value }) => value), paths: join(items.map(({ paths }) => paths)) };
  }
  if (!isRecord(expression)) return { value: expression };

  const [operator = ''] = Object.keys(expression);
  if (!operator.startsWith('$')) return followInMembers(scope, expression);
  if (operator === '$literal') return { value: expression };
  const { value, paths } = (ownValue(operators, operator) ?? followInOperand)(scope, expression[operator]);
  return { value: { ...expression, [operator]: value }, paths: scalars.has(operator) ? undefined : paths };
};

const followLink = (scope: Scope, text: string): Followed => {
  if (!text.startsWith('$')) return { value: text };

  const [variable = '', ...names] = text.split('.');
  const isVariable = variable.startsWith('$$');
  const isRoot = variable === '$$ROOT' || variable === '$$CURRENT';
  const paths = isVariable && !isRoot ? scope.variables.get(variable.slice(2)) : scope.paths;
  const path = isVariable ? names.join('.') : text.slice(1);
  if (!paths || path === '') return { value: text, paths };
  return { value: (isVariable ? `${variable}.` : '$') + follow(paths, path), paths: getBelow(paths, path) };
};

const followInMembers = (scope: Scope, members: Stage): Followed => {
  const followed = mapValues(members, (member) => followInExpression(scope, member));
  return {
    value: mapValues(followed, ({ value }) => value),
    paths: Object.entries(followed).reduce((all, [name, { paths }]) => putAt(all, [name, name], paths), noPaths),
  };
};

/** Several operands, or one record of them under names that are none of fields. */
const followInOperand = (scope: Scope, operand: unknown): Followed => {
  if (!isRecord(operand) || Object.keys(operand).some((key) => key.startsWith('$')))
    return followInExpression(scope, operand);

  const followed = mapValues(operand, (each) => followInExpression(scope, each));
  const given = ['input', 'output', 'then', 'else'].map((key) => followed[key]?.paths);
  return { value: mapValues(followed, ({ value }) => value), paths: join(given) };
};

type Follow = (scope: Scope, operand: unknown) => Followed;

/** Whose variables hold the items of a list. */
const withItems =
  (names: (operand: Stage) => readonly string[], body: string): Follow =>
  (scope, operand) => {
    if (!isRecord(operand)) return followInOperand(scope, operand);

    const input = followInExpression(scope, operand['input']);
    const initial = followInExpression(scope, operand['initialValue']);
    const held = join([input.paths, initial.paths]) ?? noPaths;
    const inner = {
      ...scope,
      variables: new Map([...scope.variables, ...names(operand).map((name) => [name, held] as const)]),
    };
    const given = followInExpression(inner, operand[body]);
    const values: Stage = { input: input.value, initialValue: initial.value, [body]: given.value };
    return {
      value: mapValues(operand, (value, key) => (key in values ? values[key] : followInExpression(scope, value).value)),
      paths: body === 'cond' ? input.paths : given.paths,
    };
  };

const getVariable = ({ as }: Stage): readonly string[] => [textOf(as) ?? 'this'];

const followInLet: Follow = (scope, operand) => {
  if (!isRecord(operand)) return { value: operand };

  const { value: vars, variables } = followInVariables(scope, operand['vars']);
  const given = followInExpression({ ...scope, variables }, operand['in']);
  return { value: { ...operand, vars, in: given.value }, paths: given.paths };
};

/** Names for expressions, which others find under two dollar signs. */
export const followInVariables = (scope: Scope, definitions: unknown) => {
  const followed = mapValues(isRecord(definitions) ? definitions : {}, (each) => followInExpression(scope, each));
  const held = Object.entries(followed).map(([name, { paths = noPaths }]) => [name, paths] as const);
  return { value: mapValues(followed, ({ value }) => value), variables: new Map([...scope.variables, ...held]) };
};

const followInSwitch: Follow = (scope, operand) => {
  const { value } = followInOperand(scope, operand);
  const { branches, default: other } = recordOrEmpty(operand);
  const given = [...listRows(branches).map((branch) => branch['then']), other];
  return { value, paths: join(given.map((each) => followInExpression(scope, each).paths)) };
};

/** Sorts documents by their own fields, and gives some of them, or what is asked of each. */
const followInSorting: Follow = (scope, operand) => {
  const followed = followInOperand(scope, operand);
  if (!isRecord(operand) || !isRecord(followed.value) || !isRecord(operand['sortBy'])) return followed;

  const sorted = 'input' in operand ? (followInExpression(scope, operand['input']).paths ?? noPaths) : scope.paths;
  return { ...followed, value: { ...followed.value, sortBy: followKeys(sorted, operand['sortBy']) } };
};

export const followKeys = (paths: Paths, record: Stage): Stage =>
  withKeys(Object.entries(record).map(([path, value]) => [follow(paths, path), value]));

/** Names a field by a text of its own. */
const followInFieldName: Follow = (scope, operand) => {
  if (typeof operand === 'string' && !operand.startsWith('$'))
    return { value: follow(scope.paths, operand), paths: getBelow(scope.paths, operand) };
  const followed = followInOperand(scope, operand);
  const [name, paths = scope.paths] = isRecord(operand) ? [textOf(operand['field']), followed.paths] : [];
  if (name === undefined || name.startsWith('$') || !isRecord(followed.value)) return followed;

  const isWritten = 'value' in followed.value;
  return {
    value: { ...followed.value, field: follow(paths, name) },
    paths: isWritten ? paths : getBelow(paths, name),
  };
};

/** What makes texts of names, or gives documents to a program: whoever reads those may know the old names. */
const refuseRenamed: Follow = (scope, operand) => {
  const followed = followInOperand(scope, operand);
  const given = join([
    followed.paths,
    isRecord(operand) ? followInExpression(scope, operand['args']).paths : undefined,
  ]);
  if (hasRenamed(scope, given)) throw new UnclearRename();
  return { value: followed.value };
};

const operators: Readonly<Record<string, Follow>> = {
  // What stands in a record here is a document, and no operands under their names.
  $push: followInExpression,
  $addToSet: followInExpression,
  $first: followInExpression,
  $last: followInExpression,
  $min: followInExpression,
  $max: followInExpression,
  $mergeObjects: followInExpression,
  $map: withItems(getVariable, 'in'),
  $filter: withItems(getVariable, 'cond'),
  $reduce: withItems(() => ['this', 'value'], 'in'),
  $let: followInLet,
  $switch: followInSwitch,
  $sortArray: followInSorting,
  $top: followInSorting,
  $topN: followInSorting,
  $bottom: followInSorting,
  $bottomN: followInSorting,
  $getField: followInFieldName,
  $setField: followInFieldName,
  $unsetField: followInFieldName,
  $objectToArray: refuseRenamed,
  $function: refuseRenamed,
  $accumulator: refuseRenamed,
};

/** They give no documents, whatever they are given. */
const scalars = new Set(
  `eq ne gt gte lt lte cmp and or not in size sum avg count concat toString toLower toUpper isArray type strLenCP
  allElementsTrue anyElementTrue setEquals setIsSubset indexOfArray convert`
    .split(/\s+/)
    .map((name) => `$${name}`),
);
