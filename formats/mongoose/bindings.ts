import type { AnyNode, Identifier, Pattern } from 'acorn';
import { memoize } from '../../common/memoize.ts';
import type { Module } from './modules.ts';

/** The source of a name's value. */
export interface Binding {
  /** The function or file in which the name is valid. */
  readonly scope: AnyNode;
  /** An expression, a function or an import. A number is the place of a parameter of the scope. */
  readonly source: AnyNode | number | undefined;
  /** The members on the way from the source to the value: `const { Types: { ObjectId } } = mongoose`. */
  readonly members: readonly string[];
  readonly preset?: AnyNode;
}

export type FunctionNode = Extract<AnyNode, { readonly params: unknown }>;

export const isFunction = (node: AnyNode): node is FunctionNode => 'params' in node;

export const contains = (outer: AnyNode, inner: AnyNode): boolean =>
  outer.start <= inner.start && inner.end <= outer.end;

/** Finds the declaration in the innermost function that has one. Blocks aren't distinguished. */
export const findBinding = (module: Module, identifier: Identifier): Binding | undefined =>
  findAmong(getBindings(module), identifier);

type Bindings = ReadonlyMap<string, readonly Binding[]>;

const findAmong = (bindings: Bindings, identifier: Identifier): Binding | undefined =>
  bindings
    .get(identifier.name)
    ?.filter(({ scope }) => contains(scope, identifier))
    .reduce<Binding | undefined>((best, each) => (best && contains(each.scope, best.scope) ? best : each), undefined);

const getBindings = memoize(({ nodes }: Module): Bindings => {
  const bindings = new Map<string, Binding[]>();
  const bind = (pattern: Pattern, binding: Binding): void => {
    if (pattern.type === 'AssignmentPattern') bind(pattern.left, { ...binding, preset: pattern.right });
    if (pattern.type === 'Identifier') bindings.set(pattern.name, [...(bindings.get(pattern.name) ?? []), binding]);
    if (pattern.type === 'ObjectPattern') {
      for (const property of pattern.properties) {
        if (property.type !== 'Property' || property.key.type !== 'Identifier') continue;
        bind(property.value, { ...binding, preset: undefined, members: [...binding.members, property.key.name] });
      }
    }
  };

  const scopes: AnyNode[] = [];
  for (const node of nodes) {
    while (scopes.length > 1 && !contains(scopes.at(-1) ?? node, node)) scopes.pop();
    const own = { scope: scopes.at(-1) ?? node, members: [] };
    if (node.type === 'VariableDeclarator') bind(node.id, { ...own, source: node.init ?? undefined });
    if (node.type === 'FunctionDeclaration' && node.id) bind(node.id, { ...own, source: node });
    if (node.type === 'ImportDeclaration') {
      for (const specifier of node.specifiers) {
        const imported = specifier.type === 'ImportSpecifier' ? specifier.imported : undefined;
        const members = imported ? [imported.type === 'Identifier' ? imported.name : String(imported.value)] : [];
        bind(specifier.local, { ...own, source: node, members });
      }
    }
    if (isFunction(node)) node.params.forEach((name, source) => bind(name, { scope: node, source, members: [] }));
    if (isFunction(node) || node.type === 'Program') scopes.push(node);
  }

  // `var schema; schema = new Schema(…)`: if the declaration has no value, the first assignment counts.
  for (const node of nodes) {
    if (node.type !== 'AssignmentExpression' || node.operator !== '=' || node.left.type !== 'Identifier') continue;
    const declared = findAmong(bindings, node.left);
    if (declared?.source !== undefined) continue;

    bindings.set(node.left.name, bindings.get(node.left.name)?.filter((each) => each !== declared) ?? []);
    bind(node.left, { scope: declared?.scope ?? scopes[0] ?? node, source: node.right, members: [] });
  }
  return bindings;
});
