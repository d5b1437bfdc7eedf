import type { AnyNode, CallExpression, NewExpression, ObjectExpression, Pattern } from 'acorn';
import { memoize } from '../../common/memoize.ts';
import { getRequiredName, type Module } from './modules.ts';

interface Place {
  readonly node: AnyNode;
  readonly module: Module;
}

/** What an expression is, as far as its text tells. */
export type Value = Place &
  (
    | { readonly is: 'literal'; readonly literal: unknown }
    | { readonly is: 'list'; readonly items: readonly Value[] }
    | { readonly is: 'record'; readonly members: ReadonlyMap<string, Value>; readonly unread: readonly Value[] }
    /** Something from outside, of which only the last name is known: "String", "ObjectId", "Schema". */
    | { readonly is: 'name'; readonly name: string }
    | { readonly is: 'call'; readonly callee: string; readonly of?: Value; readonly parameters: readonly Value[] }
    | { readonly is: 'unknown' }
  );

/** The same node gives the same object, so a schema is recognised wherever its variable stands. */
export const evaluate = (module: Module, node: AnyNode): Value => {
  const known = getKnownValues(module);
  const before = known.get(node);
  if (before) return before;

  // Stands while the value is worked out, for one that names itself.
  known.set(node, { is: 'unknown', node, module });
  const value = compute(module, node);
  known.set(node, value);
  return value;
};

export const memberOf = (value: Value | undefined, name: string): Value | undefined =>
  value?.is === 'record' ? value.members.get(name) : undefined;

/** Literals, and lists and records of them, as data. What isn't known is left out. */
export const toData = (value: Value | undefined, depth = 6): unknown => {
  if (value?.is === 'literal') return value.literal;
  if (depth === 0) return undefined;
  if (value?.is === 'list') return value.items.map((item) => toData(item, depth - 1));
  if (value?.is !== 'record') return undefined;

  return Object.fromEntries([...value.members].map(([name, member]) => [name, toData(member, depth - 1)]));
};

const getKnownValues = memoize((_module: Module) => new Map<AnyNode, Value>());

const compute = (module: Module, node: AnyNode): Value => {
  const at = { node, module };
  const valueOf = (below: AnyNode): Value => evaluate(module, below);
  const literal = (value: unknown): Value => ({ ...at, is: 'literal', literal: value });

  if (node.type === 'Literal') return literal(node.regex ? node.regex.pattern : node.value);
  if (node.type === 'TemplateLiteral' && node.expressions.length === 0) return literal(node.quasis[0]?.value.cooked);
  if (node.type === 'Identifier')
    return getBindings(module).get(node.name)?.() ?? { ...at, is: 'name', name: node.name };
  if (node.type === 'ObjectExpression') return computeRecord(module, node);
  if (node.type === 'AssignmentExpression' || node.type === 'LogicalExpression') return valueOf(node.right);
  if (node.type === 'MemberExpression') {
    const name = getKey(module, node.property, node.computed);
    return name === undefined ? { ...at, is: 'unknown' } : select(valueOf(node.object), name, at);
  }
  if (node.type === 'ArrayExpression') {
    const items = node.elements.flatMap((item) => {
      const spread = item?.type === 'SpreadElement' ? valueOf(item.argument) : undefined;
      return spread?.is === 'list' ? spread.items.slice(0, 10_000) : item ? [valueOf(item)] : [];
    });
    return { ...at, is: 'list', items };
  }
  if (node.type === 'UnaryExpression' || node.type === 'BinaryExpression') {
    const operands =
      node.type === 'UnaryExpression'
        ? [0, toData(valueOf(node.argument))]
        : [node.left, node.right].map((side) => toData(valueOf(side)));
    const [left, right] = operands;
    const operate = operators.get(node.operator);
    if (operate && typeof left === 'number' && typeof right === 'number') return literal(operate(left, right));
  }
  if (node.type === 'CallExpression' || node.type === 'NewExpression') return computeCall(module, node);

  return { ...at, is: 'unknown' };
};

const operators = new Map<string, (left: number, right: number) => number>([
  ['+', (left, right) => left + right],
  ['-', (left, right) => left - right],
  ['*', (left, right) => left * right],
]);

const computeCall = (module: Module, node: CallExpression | NewExpression): Value => {
  const at = { node, module };
  const required = getRequiredName(node);
  if (required !== undefined) return requireModule(at, required);

  const { callee } = node;
  const called = evaluate(module, callee);
  const name = called.is === 'name' ? called.name : '';
  const parameters = node.arguments.map((parameter) => evaluate(module, parameter));
  const [first] = parameters;
  if (name === 'freeze' && first) return first;
  if (name === 'values' && first?.is === 'record') return { ...at, is: 'list', items: [...first.members.values()] };
  if (name === 'keys' && first?.is === 'record') return { ...at, is: 'literal', literal: [...first.members.keys()] };

  const of = callee.type === 'MemberExpression' ? evaluate(module, callee.object) : undefined;
  return { ...at, is: 'call', callee: name, of, parameters };
};

const select = (holder: Value, name: string, at: Place): Value => memberOf(holder, name) ?? { ...at, is: 'name', name };

const computeRecord = (module: Module, node: ObjectExpression): Value => {
  const members = new Map<string, Value>();
  const unread: Value[] = [];
  for (const property of node.properties) {
    const isSpread = property.type === 'SpreadElement';
    const value = evaluate(module, isSpread ? property.argument : property.value);
    const name = isSpread ? undefined : getKey(module, property.key, property.computed);
    if (name !== undefined) members.set(name, value);
    else if (isSpread && value.is === 'record') value.members.forEach((member, key) => members.set(key, member));
    else unread.push({ is: 'unknown', node: property, module });
  }
  return { node, module, is: 'record', members, unread };
};

const getKey = (module: Module, key: AnyNode, isComputed: boolean): string | undefined => {
  const name = key.type === 'Identifier' && !isComputed ? key.name : toData(evaluate(module, key));

  return typeof name === 'string' || typeof name === 'number' ? String(name) : undefined;
};

/** One scope for the whole file: its schemas may stand inside of a function, and names seldom clash. */
const getBindings = memoize((module: Module): ReadonlyMap<string, () => Value> => {
  const bindings = new Map<string, () => Value>();
  const bind = (pattern: Pattern, getValue: () => Value): void => {
    if (pattern.type === 'Identifier' && !bindings.has(pattern.name)) bindings.set(pattern.name, getValue);
    if (pattern.type !== 'ObjectPattern') return;

    for (const property of pattern.properties) {
      if (property.type !== 'Property' || property.key.type !== 'Identifier') continue;
      const { name } = property.key;
      bind(property.value, () => select(getValue(), name, { node: property, module }));
    }
  };

  for (const node of module.nodes) {
    const { init } = node.type === 'VariableDeclarator' ? node : {};
    if (node.type === 'VariableDeclarator' && init) bind(node.id, () => evaluate(module, init));
    if (node.type !== 'ImportDeclaration') continue;

    const whole = (): Value => requireModule({ node, module }, String(node.source.value));
    for (const specifier of node.specifiers) {
      const name = specifier.type === 'ImportSpecifier' ? getKey(module, specifier.imported, false) : undefined;
      bind(specifier.local, () =>
        name ? select(whole(), name, { node: specifier, module }) : (memberOf(whole(), 'default') ?? whole()),
      );
    }
  }
  return bindings;
});

const requireModule = (at: Place, name: string): Value => {
  const module = at.module.neighbours.get(name);
  if (!module) return { ...at, is: 'unknown' };

  const members = new Map<string, Value>();
  for (const node of module.nodes) {
    if (node.type === 'ExportDefaultDeclaration') members.set('default', evaluate(module, node.declaration));
    if (node.type === 'ExportSpecifier') {
      members.set(getKey(module, node.exported, false) ?? '', evaluate(module, node.local));
    }
    if (node.type === 'ExportNamedDeclaration' && node.declaration?.type === 'VariableDeclaration') {
      for (const { id } of node.declaration.declarations) {
        if (id.type === 'Identifier') members.set(id.name, evaluate(module, id));
      }
    }
    if (node.type !== 'AssignmentExpression') continue;

    const assigned = module.text.slice(node.left.start, node.left.end);
    if (assigned === 'module.exports') return evaluate(module, node.right);
    const [, member] = /^(?:module\.)?exports\.([\w$]+)$/.exec(assigned) ?? [];
    if (member) members.set(member, evaluate(module, node.right));
  }
  return { ...at, is: 'record', members, unread: [] };
};
