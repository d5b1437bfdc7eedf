import { type AnyNode, parse, type Program } from 'acorn';
import { getTargetText } from '../../config/texts/getText.ts';
import type { ReadRequest } from '../reading/reader.ts';
import { createReadFailure, getPlaceAt, isReadFailure } from '../reading/readFailure.ts';
import type { SourceFile } from '../reading/sourceFile.ts';

/** A JavaScript file as its syntax tree. It is another person's program, and is never run. */
export interface Module {
  readonly file: SourceFile;
  readonly text: string;
  /** All nodes, in the order of the text. */
  readonly nodes: readonly AnyNode[];
  /** The files that it requires or imports, by the names in its text. */
  readonly neighbours: Map<string, Module>;
}

export const loadModule = async (request: ReadRequest): Promise<Module> => {
  const first = await parseModule(request, request.file);
  const modules = new Map([[request.file.path, first]]);
  // The loop also visits the modules that are added here.
  for (const module of modules.values()) {
    for (const name of module.nodes.flatMap((node) => getRequiredName(node) ?? [])) {
      const neighbour = name.startsWith('.') && modules.size < 200 && (await findNeighbour(module, name));
      if (!neighbour) continue;

      const parsed = modules.get(neighbour.path) ?? (await orNothing(parseModule(request, neighbour)));
      if (!parsed) continue;
      modules.set(neighbour.path, parsed);
      module.neighbours.set(name, parsed);
    }
  }
  return first;
};

/** The name in `require("…")` or `import … from "…"`. */
export const getRequiredName = (node: AnyNode): string | undefined => {
  const isRequire =
    node.type === 'CallExpression' && node.callee.type === 'Identifier' && node.callee.name === 'require';
  const source = isRequire ? node.arguments[0] : node.type === 'ImportDeclaration' ? node.source : undefined;

  return source?.type === 'Literal' ? String(source.value) : undefined;
};

const findNeighbour = async ({ file }: Module, name: string): Promise<SourceFile | undefined> =>
  /\.([cm]?js|json)$/.test(name)
    ? orNothing(file.open(name))
    : ((await orNothing(file.open(`${name}.js`))) ?? orNothing(file.open(`${name}/index.js`)));

/** If a file can't be read, this is reported where a schema uses it. */
const orNothing = <Value>(reading: Promise<Value>): Promise<Value | undefined> =>
  reading.catch((error: unknown) => (isReadFailure(error) ? undefined : Promise.reject(error)));

const parseModule = async ({ target }: ReadRequest, file: SourceFile): Promise<Module> => {
  const text = (file.name.endsWith('.json') ? 'module.exports = ' : '') + (await file.readText());
  let program: Program;
  try {
    program = parse(text, {
      ecmaVersion: 'latest',
      allowImportExportEverywhere: true,
      allowAwaitOutsideFunction: true,
      allowReturnOutsideFunction: true,
    });
  } catch (error) {
    const { message, pos = 0 } = error as Error & { readonly pos?: number };
    const fault = message.replace(/ \(\d+:\d+\)$/, '');
    throw createReadFailure(`${getTargetText(target, 'MODAL_WINDOW___INVALID_MONGOOSE_SCHEMA')}: ${fault}`, {
      title: getTargetText(target, 'MODAL_WINDOW___ERROR_READING_MONGOOSE_SCHEMA'),
      place: getPlaceAt(text, pos),
    });
  }
  return { file, text, nodes: listNodes(program), neighbours: new Map() };
};

/** All nodes in the order of the text, parents before their children. */
export const listNodes = (root: AnyNode): readonly AnyNode[] => {
  const nodes = [root];
  for (const node of nodes) for (const below of Object.values(node).flat()) if (isNode(below)) nodes.push(below);

  return nodes.toSorted((left, right) => left.start - right.start);
};

const isNode = (value: unknown): value is AnyNode => typeof value === 'object' && value !== null && 'start' in value;
