import { type AnyNode, type CallExpression, parse, type Program } from 'acorn';

/** What may stand for a value, by name: `ObjectId("…")`, `Buffer.from(…)`, or a constant. */
export type Constructors = Readonly<Record<string, (...parameters: never[]) => unknown>>;

/** Parses a script that is to be applied. It is only read, never run, so it can only contain data. */
export const parseScript = (script: string): Program => {
  try {
    return parse(script, { ecmaVersion: 'latest', locations: true });
  } catch (error) {
    throw error instanceof SyntaxError ? new Error(`The script can’t be read: ${error.message}`) : error;
  }
};

/** Reads a value that `javaScript.ts` has printed. Everything that would have to be computed is refused. */
export const readValue = (node: AnyNode, constructors: Constructors): unknown => {
  const read = (inner: AnyNode | null): unknown => inner && readValue(inner, constructors);
  if (node.type === 'Literal') return node.value;
  if (node.type === 'ArrayExpression') return node.elements.map(read);
  if (node.type === 'UnaryExpression' && node.operator === '-') return -Number(read(node.argument));
  if (node.type === 'ObjectExpression') return Object.fromEntries(readMembers(node, constructors));
  const isCall = node.type === 'CallExpression' || node.type === 'NewExpression';
  if (!isCall && node.type !== 'Identifier') return refuse(node);

  const name = getDottedName(isCall ? node.callee : node);
  const construct = Object.hasOwn(constructors, name) ? constructors[name] : undefined;
  return construct ? construct(...((isCall ? node.arguments : []).map(read) as never[])) : refuse(node);
};

/** The members in the order of the text. A record would begin with numeric keys. */
export const readMembers = (node: AnyNode, constructors: Constructors): readonly (readonly [string, unknown])[] =>
  (node.type === 'ObjectExpression' ? node.properties : refuse(node)).map((member) => {
    if (member.type !== 'Property') return refuse(member);

    const { key, computed, value } = member;
    const name = key.type === 'Identifier' && !computed ? key.name : String(readValue(key, constructors));
    return [name, readValue(value, constructors)];
  });

/** "db.orders.insert". A call in the path appears as "()". */
export const getDottedName = (node: AnyNode): string => {
  if (node.type === 'Identifier') return node.name;
  if (node.type === 'CallExpression') return `${getDottedName(node.callee)}()`;

  return node.type === 'MemberExpression' && !node.computed
    ? `${getDottedName(node.object)}.${getDottedName(node.property)}`
    : '?';
};

/** The call in a statement, with or without await. */
export const findCall = (statement: AnyNode): CallExpression | undefined => {
  const whole = statement.type === 'ExpressionStatement' ? statement.expression : undefined;
  const inner = whole?.type === 'AwaitExpression' ? whole.argument : whole;

  return inner?.type === 'CallExpression' ? inner : undefined;
};

const refuse = ({ loc }: AnyNode): never => {
  throw new Error(`The script can’t be read: line ${loc?.start.line} has something that is no plain value.`);
};
