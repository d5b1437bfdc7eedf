/*
 * Works out what the expressions of a parsed JavaScript file stand for, from the syntax tree alone
 * and without running the program. `evaluate` looks a node up in the `known` values of a frame, or
 * else has `compute` choose by node type; names, calls, records and imports lead back to
 * `evaluate` for their parts. A call of a function with parameters gets a frame of its own that
 * shares the budget of its file. What can't be told becomes a `name`, `call` or `unknown` value
 * rather than an error, so callers have to check `is`.
 */
import type { AnyNode, CallExpression, Identifier, NewExpression, ObjectExpression } from 'acorn';
import { memoize } from '../../common/memoize.ts';
import { contains, findBinding, type FunctionNode, isFunction } from './bindings.ts';
import { inAnyCase } from './inAnyCase.ts';
import { getRequiredName, listNodes, type Module } from './modules.ts';

interface Place {
  readonly node: AnyNode;
  readonly module: Module;
}

/** The value of an expression, as far as it can be told from the text. */
export type Value = Place &
  (
    | { readonly is: 'literal'; readonly literal: unknown }
    | { readonly is: 'list'; readonly items: readonly Value[] }
    | { readonly is: 'record'; readonly members: ReadonlyMap<string, Value>; readonly unread: readonly Value[] }
    /** Something from outside, of which only the last name is known: "String", "ObjectId", "Schema". */
    | { readonly is: 'name'; readonly name: string }
    | { readonly is: 'call'; readonly callee: string; readonly of?: Value; readonly parameters: readonly Value[] }
    | { readonly is: 'function'; readonly node: FunctionNode; readonly frame: Frame }
    | { readonly is: 'unknown' }
  );

export type Call = Value & { readonly is: 'call' };

/** A file, or one call of a function in it. Within it, the same node always has the same value. */
interface Frame {
  readonly module: Module;
  readonly known: Map<AnyNode, Value>;
  /** How many more calls are evaluated. Functions that call each other twice would never end. */
  readonly budget: { calls: number; depth: number };
  /**
   * Absent in the frame of a file. `outer` is the frame in which the function was defined, not the
   * one that calls it, so the free names in its body are found as in a closure.
   */
  readonly call?: { readonly node: FunctionNode; readonly parameters: readonly Value[]; readonly outer: Frame };
}

/** All calls in the text of a file. */
export const getCalls = memoize((module: Module): readonly Call[] => findCalls(getFrame(module), module.nodes));

/** The calls in the text of a function, with these parameters. */
export const getCallsInside = (called: Value & { readonly is: 'function' }, parameters: readonly Value[]) =>
  findCalls(enter(called, parameters), listNodes(called.node));

/** The result of a function with a single return at its end. Any other value is returned as it is. */
export const getResult = (called: Value, parameters: readonly Value[] = []): Value => {
  if (called.is !== 'function') return called;

  const { node, frame } = called;
  const returned = getReturned(node);
  if (!returned || frame.budget.calls <= 0 || frame.budget.depth <= 0) return called;

  // `calls` is used up for good, while `depth` is given back once the result is known. With a
  // depth of 10, ten calls can be nested, and the eleventh yields the function itself.
  frame.budget.calls -= 1;
  frame.budget.depth -= 1;
  const result = evaluate(enter(called, parameters), returned);
  frame.budget.depth += 1;
  return result;
};

export const memberOf = (value: Value | undefined, name: string): Value | undefined =>
  value?.is === 'record' ? value.members.get(name) : undefined;

/** The beginning of its text, on one line. */
export const quote = ({ module, node }: Value): string =>
  module.text.slice(node.start, Math.min(node.end, node.start + 80)).replace(/\s+/g, ' ');

/** Converts literals, and lists and records of them, to data. Unknown values are left out. */
export const toData = (whole: Value | undefined, deepest = 6): unknown => {
  // A few lists that refer to each other many times could have billions of values.
  let left = 20_000;
  const convert = (value: Value | undefined, depth: number): unknown => {
    left -= 1;
    // Literals come before the check of the depth, so `toData(value, 0)` gives the content of a
    // literal and undefined for anything else.
    if (value?.is === 'literal') return value.literal;
    if (depth === 0 || left < 0) return undefined;
    if (value?.is === 'list') return value.items.map((item) => convert(item, depth - 1));
    if (value?.is !== 'record') return undefined;

    return Object.fromEntries([...value.members].map(([name, member]) => [name, convert(member, depth - 1)]));
  };

  return convert(whole, deepest);
};

const getFrame = memoize((module: Module): Frame => ({
  module,
  known: new Map(),
  budget: { calls: 20_000, depth: 10 },
}));

/**
 * Without parameters, the frame of the function serves for its calls, and they share their values.
 * With parameters, the body needs an empty `known`, or a second call would get the values of the
 * first. The spread copies only the reference to `budget`, so nested calls draw on the same one.
 */
const enter = ({ node, frame }: Value & { readonly is: 'function' }, parameters: readonly Value[]): Frame =>
  node.params.length === 0 ? frame : { ...frame, known: new Map(), call: { node, parameters, outer: frame } };

const getReturned = memoize(({ body }: FunctionNode): AnyNode | undefined => {
  if (body.type !== 'BlockStatement') return body;

  const last = body.body.at(-1);
  // A branch or loop in the body makes the result depend on a run, so `if (x) return a; return b;`
  // counts as having none.
  const isStraight = body.body.every(({ type }) => /Declaration$|^(Expression|Return)Statement$/.test(type));
  return isStraight && last?.type === 'ReturnStatement' ? (last.argument ?? undefined) : undefined;
});

const findCalls = (frame: Frame, nodes: readonly AnyNode[]): readonly Call[] => {
  const values = nodes
    .filter(({ type }) => type === 'CallExpression' || type === 'NewExpression')
    .map((node) => evaluate(frame, node));

  // Several nodes can have the same value: `Object.freeze(new Schema({}))` is two calls, and both
  // evaluate to the inner one. Calls in other files, reached through imports, are dropped.
  return [...new Set(values)].filter((value): value is Call => value.is === 'call' && value.module === frame.module);
};

const evaluate = (frame: Frame, node: AnyNode): Value => {
  const { module, known, call } = frame;
  // Nodes outside the called function don't depend on its parameters. Leaving them to the outer
  // frame keeps one value for them across calls, which matters because `findModels` compares
  // schemas by identity.
  if (call && !contains(call.node, node)) return evaluate(call.outer, node);

  const before = known.get(node);
  if (before) return before;

  // The value while it is being evaluated, in case it refers to itself.
  known.set(node, { is: 'unknown', node, module });
  const value = compute(frame, node);
  known.set(node, value);
  return value;
};

const compute = (frame: Frame, node: AnyNode): Value => {
  const at = { node, module: frame.module };
  const valueOf = (below: AnyNode): Value => evaluate(frame, below);
  const literal = (value: unknown): Value => ({ ...at, is: 'literal', literal: value });

  if (isFunction(node)) return { ...at, node, is: 'function', frame };
  if (node.type === 'Literal') return literal(node.regex ? inAnyCase(node.regex) : node.value);
  if (node.type === 'TemplateLiteral' && node.expressions.length === 0) return literal(node.quasis[0]?.value.cooked);
  if (node.type === 'Identifier') return computeName(frame, node);
  if (node.type === 'ObjectExpression') return computeRecord(frame, node);
  if (node.type === 'ImportDeclaration') return requireModule(at, String(node.source.value));
  if (node.type === 'ChainExpression') return valueOf(node.expression);
  if (node.type === 'AssignmentExpression') return valueOf(node.right);
  if (node.type === 'LogicalExpression') {
    const left = valueOf(node.left);
    // A list or record counts as true, even an empty one, since a depth of 1 already gives an
    // array or object. A left side that can't be told gives way: `mongoose.models.User ||
    // mongoose.model('User', schema)` has the value of the right side.
    return node.operator !== '&&' && toData(left, 1) ? left : valueOf(node.right);
  }
  if (node.type === 'MemberExpression') {
    const name = getKey(frame, node.property, node.computed);
    return name === undefined ? { ...at, is: 'unknown' } : select(valueOf(node.object), name, at);
  }
  if (node.type === 'ArrayExpression') {
    // Holes are dropped, and a spread of anything but a list stays as one unknown item. Without
    // the limit, thirty lists that each spread the one before twice would reach 2^30 items.
    const items = node.elements.flatMap((item) => {
      const spread = item?.type === 'SpreadElement' ? valueOf(item.argument) : undefined;
      return spread?.is === 'list' ? spread.items.slice(0, 10_000) : item ? [valueOf(item)] : [];
    });
    return { ...at, is: 'list', items };
  }
  if (node.type === 'UnaryExpression' || node.type === 'BinaryExpression') {
    // A sign is computed as an operation on 0, so `-5` is 0 - 5. `60 * 60 * 24` becomes 3600 * 24
    // = 86400. Operands that aren't numbers leave the value unknown.
    const [left, right] =
      node.type === 'UnaryExpression'
        ? [0, toData(valueOf(node.argument), 0)]
        : [node.left, node.right].map((side) => toData(valueOf(side), 0));
    const operate = operators.get(node.operator);
    if (operate && typeof left === 'number' && typeof right === 'number') return literal(operate(left, right));
  }
  if (node.type === 'CallExpression' || node.type === 'NewExpression') return computeCall(frame, node);

  return { ...at, is: 'unknown' };
};

const operators = new Map<string, (left: number, right: number) => number>([
  ['+', (left, right) => left + right],
  ['-', (left, right) => left - right],
  ['*', (left, right) => left * right],
]);

const computeName = (frame: Frame, node: Identifier): Value => {
  const at = { node, module: frame.module };
  // `source` is either the position of a parameter or a node that holds the value, and `members`
  // are looked up in it one after the other. If that finds nothing, the preset takes over, and
  // without one the bare name remains.
  const { scope, source, members = [], preset } = findBinding(frame.module, node) ?? {};
  const whole = typeof source === 'number' ? findParameters(frame, scope)?.[source] : source && evaluate(frame, source);
  const isDefaultImport = typeof source === 'object' && source.type === 'ImportDeclaration' && members.length === 0;
  if (isDefaultImport) return memberOf(whole, 'default') ?? whole ?? { ...at, is: 'unknown' };

  const found = members.reduce((holder, name) => memberOf(holder, name), whole);
  return found ?? (preset ? evaluate(frame, preset) : { ...at, is: 'name', name: members.at(-1) ?? node.name });
};

/**
 * Goes outward through the enclosing calls to the function whose parameter is meant. Undefined
 * means that no call of it is being evaluated.
 */
const findParameters = ({ call }: Frame, scope: AnyNode | undefined): readonly Value[] | undefined =>
  call && (call.node === scope ? call.parameters : findParameters(call.outer, scope));

const computeCall = (frame: Frame, node: CallExpression | NewExpression): Value => {
  const at = { node, module: frame.module };
  const required = getRequiredName(node);
  if (required !== undefined) return requireModule(at, required);

  const { callee } = node;
  const called = evaluate(frame, callee);
  const parameters = node.arguments.map((parameter) => evaluate(frame, parameter));
  const result = getResult(called, parameters);
  if (result !== called) return result;

  // Only the last name of the callee counts, so `Object.freeze(x)` and a bare `freeze(x)` are
  // alike. It is empty if the callee is anything but a name, such as a function without a readable
  // result.
  const name = called.is === 'name' ? called.name : '';
  const [first] = parameters;
  if (name === 'freeze' && first) return first;
  if (name === 'assign' && first?.is === 'record') return joinRecords(at, parameters);
  if (name === 'values' && first?.is === 'record') return { ...at, is: 'list', items: [...first.members.values()] };
  if (name === 'keys' && first?.is === 'record') return { ...at, is: 'literal', literal: [...first.members.keys()] };

  const of = callee.type === 'MemberExpression' ? evaluate(frame, callee.object) : undefined;
  return { ...at, is: 'call', callee: name, of, parameters };
};

const select = (holder: Value, name: string, at: Place): Value =>
  memberOf(holder, name) ??
  // A schema has the definition of its paths in `obj`.
  (name === 'obj' && holder.is === 'call' ? holder.parameters[0] : undefined) ?? { ...at, is: 'name', name };

const computeRecord = (frame: Frame, node: ObjectExpression): Value => {
  const parts = node.properties.map((property): Value => {
    const at = { node: property, module: frame.module };
    const isSpread = property.type === 'SpreadElement';
    const value = evaluate(frame, isSpread ? property.argument : property.value);
    const name = isSpread ? undefined : getKey(frame, property.key, property.computed);
    if (name !== undefined) return { ...at, is: 'record', members: new Map([[name, value]]), unread: [] };

    return isSpread && value.is === 'record' ? value : { ...at, is: 'unknown' };
  });

  return joinRecords({ node, module: frame.module }, parts);
};

/**
 * Later members replace earlier ones in their place: `{ a: 1, b: 2 }` and `{ a: 3 }` give a = 3,
 * then b = 2. Parts that aren't records go to `unread`, which tells that members may be missing.
 */
const joinRecords = (at: Place, parts: readonly Value[]): Value => ({
  ...at,
  is: 'record',
  members: new Map(parts.flatMap((part) => (part.is === 'record' ? [...part.members] : []))),
  unread: [...new Set(parts.flatMap((part) => (part.is === 'record' ? part.unread : [part])))],
});

const getKey = (frame: Frame, key: AnyNode, isComputed: boolean): string | undefined => {
  const name = key.type === 'Identifier' && !isComputed ? key.name : toData(evaluate(frame, key), 0);

  return typeof name === 'string' || typeof name === 'number' ? String(name) : undefined;
};

const requireModule = (at: Place, name: string): Value => {
  const module = at.module.neighbours.get(name);
  // Packages such as mongoose have no neighbour, since `loadModule` follows only names that start
  // with a dot. What is selected from this unknown value becomes a name.
  if (!module) return { ...at, is: 'unknown' };

  // The other file has its own frame and budget. If two files import each other, `evaluate` comes
  // back to a node that it has already begun and gets `unknown` for it, which ends the circle.
  const frame = getFrame(module);
  const members = new Map<string, Value>();
  for (const node of module.nodes) {
    if (node.type === 'ExportDefaultDeclaration') members.set('default', evaluate(frame, node.declaration));
    if (node.type === 'ExportSpecifier') {
      members.set(getKey(frame, node.exported, false) ?? '', evaluate(frame, node.local));
    }
    const declared = node.type === 'ExportNamedDeclaration' ? node.declaration : undefined;
    for (const { id } of declared?.type === 'VariableDeclaration'
      ? declared.declarations
      : declared
        ? [declared]
        : []) {
      if (id.type === 'Identifier') members.set(id.name, evaluate(frame, id));
    }
    if (node.type !== 'AssignmentExpression') continue;

    const assigned = module.text.slice(node.left.start, node.left.end);
    // Such an assignment replaces the whole exports, so the members collected so far are dropped.
    // JSON files end here too, since `parseModule` puts `module.exports = ` before their text.
    if (assigned === 'module.exports') return evaluate(frame, node.right);
    const [, member] = /^(?:module\.)?exports\.([\w$]+)$/.exec(assigned) ?? [];
    if (member) members.set(member, evaluate(frame, node.right));
  }
  return { ...at, is: 'record', members, unread: [] };
};
