import { mapValues } from '../../../common/records.ts';
import { isRecord, listRows, ownValue, recordOrEmpty, textOf } from '../../../model/objects.ts';
import { renamePath, getBelow, join, noPaths, type Paths, putAt, UnclearRename, withKeys } from './paths.ts';
import type { Stage } from './shape.ts';

export interface Scope {
  /** The fields of the documents that come in. */
  readonly paths: Paths;
  /** The fields that the variables hold, by the names of the variables without dollar signs. */
  readonly variables: ReadonlyMap<string, Paths>;
  /** Whether the query has this name in it, in whatever way. */
  readonly isMentioned: (name: string) => boolean;
}

/** Whether one of these fields was renamed and the query mentions its old name. */
export const hasRenamed = ({ isMentioned }: Pick<Scope, 'isMentioned'>, paths: Paths = noPaths): boolean =>
  [...paths].some(([old, now]) => now !== null && old !== now && isMentioned(old.slice(old.lastIndexOf('.') + 1)));

/** An expression with today's names, and the fields of the documents that it gives. */
export interface Renamed {
  readonly value: unknown;
  readonly paths?: Paths | undefined;
}

export const renameInExpression = (scope: Scope, expression: unknown): Renamed => {
  if (typeof expression === 'string') return renameLink(scope, expression);
  if (Array.isArray(expression)) {
    const items = expression.map((item) => renameInExpression(scope, item));
    return { value: items.map(({ value }) => value), paths: join(items.map(({ paths }) => paths)) };
  }
  if (!isRecord(expression)) return { value: expression };

  const [operator = ''] = Object.keys(expression);
  if (!operator.startsWith('$')) return renameInMembers(scope, expression);
  if (operator === '$literal') return { value: expression };
  const { value, paths } = (ownValue(operators, operator) ?? renameInOperands)(scope, expression[operator]);
  return { value: { ...expression, [operator]: value }, paths: scalars.has(operator) ? undefined : paths };
};

const renameLink = (scope: Scope, text: string): Renamed => {
  if (!text.startsWith('$')) return { value: text };

  const [variable = '', ...names] = text.split('.');
  const isVariable = variable.startsWith('$$');
  const isRoot = variable === '$$ROOT' || variable === '$$CURRENT';
  const paths = isVariable && !isRoot ? scope.variables.get(variable.slice(2)) : scope.paths;
  const path = isVariable ? names.join('.') : text.slice(1);
  if (!paths || path === '') return { value: text, paths };
  return { value: (isVariable ? `${variable}.` : '$') + renamePath(paths, path), paths: getBelow(paths, path) };
};

const renameInMembers = (scope: Scope, members: Stage): Renamed => {
  const renamed = mapValues(members, (member) => renameInExpression(scope, member));
  return {
    value: mapValues(renamed, ({ value }) => value),
    paths: Object.entries(renamed).reduce((all, [name, { paths }]) => putAt(all, [name, name], paths), noPaths),
  };
};

/** The operands of an operator: a list, or a record whose keys are names of operands, not of fields. */
const renameInOperands = (scope: Scope, operand: unknown): Renamed => {
  if (!isRecord(operand) || Object.keys(operand).some((key) => key.startsWith('$')))
    return renameInExpression(scope, operand);

  const renamed = mapValues(operand, (each) => renameInExpression(scope, each));
  const given = ['input', 'output', 'then', 'else'].map((key) => renamed[key]?.paths);
  return { value: mapValues(renamed, ({ value }) => value), paths: join(given) };
};

type RenameOperand = (scope: Scope, operand: unknown) => Renamed;

/** For operators with variables that hold the items of a list. */
const withItems =
  (names: (operand: Stage) => readonly string[], body: string): RenameOperand =>
  (scope, operand) => {
    if (!isRecord(operand)) return renameInOperands(scope, operand);

    const input = renameInExpression(scope, operand['input']);
    const initial = renameInExpression(scope, operand['initialValue']);
    const held = join([input.paths, initial.paths]) ?? noPaths;
    const inner = {
      ...scope,
      variables: new Map([...scope.variables, ...names(operand).map((name) => [name, held] as const)]),
    };
    const given = renameInExpression(inner, operand[body]);
    const values: Stage = { input: input.value, initialValue: initial.value, [body]: given.value };
    return {
      value: mapValues(operand, (value, key) => (key in values ? values[key] : renameInExpression(scope, value).value)),
      paths: body === 'cond' ? input.paths : given.paths,
    };
  };

const getVariable = ({ as }: Stage): readonly string[] => [textOf(as) ?? 'this'];

const renameInLet: RenameOperand = (scope, operand) => {
  if (!isRecord(operand)) return { value: operand };

  const { value: vars, variables } = renameInVariables(scope, operand['vars']);
  const given = renameInExpression({ ...scope, variables }, operand['in']);
  return { value: { ...operand, vars, in: given.value }, paths: given.paths };
};

/** The variables of a "let": expressions by their names. Other expressions refer to them by two dollar signs. */
export const renameInVariables = (scope: Scope, definitions: unknown) => {
  const renamed = mapValues(isRecord(definitions) ? definitions : {}, (each) => renameInExpression(scope, each));
  const held = Object.entries(renamed).map(([name, { paths = noPaths }]) => [name, paths] as const);
  return { value: mapValues(renamed, ({ value }) => value), variables: new Map([...scope.variables, ...held]) };
};

const renameInSwitch: RenameOperand = (scope, operand) => {
  const { value } = renameInOperands(scope, operand);
  const { branches, default: other } = recordOrEmpty(operand);
  const given = [...listRows(branches).map((branch) => branch['then']), other];
  return { value, paths: join(given.map((each) => renameInExpression(scope, each).paths)) };
};

/** For operators that sort documents by their own fields and return some of them, or a value of each. */
const renameInSorting: RenameOperand = (scope, operand) => {
  const renamed = renameInOperands(scope, operand);
  if (!isRecord(operand) || !isRecord(renamed.value) || !isRecord(operand['sortBy'])) return renamed;

  const sorted = 'input' in operand ? (renameInExpression(scope, operand['input']).paths ?? noPaths) : scope.paths;
  return { ...renamed, value: { ...renamed.value, sortBy: renameKeys(sorted, operand['sortBy']) } };
};

export const renameKeys = (paths: Paths, record: Stage): Stage =>
  withKeys(Object.entries(record).map(([path, value]) => [renamePath(paths, path), value]));

/** For operators that name a field by a text without a dollar sign. */
const renameInFieldName: RenameOperand = (scope, operand) => {
  if (typeof operand === 'string' && !operand.startsWith('$'))
    return { value: renamePath(scope.paths, operand), paths: getBelow(scope.paths, operand) };
  const renamed = renameInOperands(scope, operand);
  const [name, paths = scope.paths] = isRecord(operand) ? [textOf(operand['field']), renamed.paths] : [];
  if (name === undefined || name.startsWith('$') || !isRecord(renamed.value)) return renamed;

  const isWritten = 'value' in renamed.value;
  return {
    value: { ...renamed.value, field: renamePath(paths, name) },
    paths: isWritten ? paths : getBelow(paths, name),
  };
};

/**
 * For operators that turn names into texts, or give documents to a program: their results may depend on the old names.
 */
const refuseRenamed: RenameOperand = (scope, operand) => {
  const renamed = renameInOperands(scope, operand);
  const given = join([renamed.paths, isRecord(operand) ? renameInExpression(scope, operand['args']).paths : undefined]);
  if (hasRenamed(scope, given)) throw new UnclearRename();
  return { value: renamed.value };
};

const operators: Readonly<Record<string, RenameOperand>> = {
  // A record in these is a document, not a list of named operands.
  $push: renameInExpression,
  $addToSet: renameInExpression,
  $first: renameInExpression,
  $last: renameInExpression,
  $min: renameInExpression,
  $max: renameInExpression,
  $mergeObjects: renameInExpression,
  $map: withItems(getVariable, 'in'),
  $filter: withItems(getVariable, 'cond'),
  $reduce: withItems(() => ['this', 'value'], 'in'),
  $let: renameInLet,
  $switch: renameInSwitch,
  $sortArray: renameInSorting,
  $top: renameInSorting,
  $topN: renameInSorting,
  $bottom: renameInSorting,
  $bottomN: renameInSorting,
  $getField: renameInFieldName,
  $setField: renameInFieldName,
  $unsetField: renameInFieldName,
  $objectToArray: refuseRenamed,
  $function: refuseRenamed,
  $accumulator: refuseRenamed,
};

/** Operators whose result is never a document. */
const scalars = new Set(
  `eq ne gt gte lt lte cmp and or not in size sum avg count concat toString toLower toUpper isArray type strLenCP
  allElementsTrue anyElementTrue setEquals setIsSubset indexOfArray convert`
    .split(/\s+/)
    .map((name) => `$${name}`),
);
