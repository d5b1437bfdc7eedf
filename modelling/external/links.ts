import { isAddress } from '../../common/address.ts';
import { withoutEscapes } from '../../common/withoutEscapes.ts';
import type { Definition } from '../../model/field.ts';

export type LinkKind = 'relative' | 'absolute' | 'link';

/** Another file, as a model names it. The kind only tells how it was chosen: the text says what it is. */
export type FileLink = Pick<Definition, 'link' | 'kind'>;

/** Where the paths of definitions begin. */
export interface ModelFolders {
  /** The path or address of the file that names them; empty while there is none. */
  readonly currentModelPath: string;
  /** The folder that stands in for that of a model without a file. */
  readonly defaultModelPath: string;
}

/** The whole path, or the address, under which a linked file is read. What a file on the web names is on the web. */
export const getPathToFile = ({ link = '' }: FileLink, folders: ModelFolders): string => {
  if (isAddress(link)) return link;
  if (isAddress(folders.currentModelPath)) return toAddress(link, folders.currentModelPath);

  const path = link.startsWith('file://') ? fromFileAddress(link) : link;
  const { root, steps } = split(path);
  if (root) return join(root, steps);

  const base = getBase(folders);
  return join(base.root, [...base.steps, ...steps]);
};

/** How a model names a file. A relative path has slashes on every system; there is none to another disk. */
export const toLink = (filePath: string, kind: LinkKind, folders: ModelFolders): { link: string; kind: LinkKind } => {
  if (isAddress(filePath)) return { link: filePath, kind: 'link' };

  const file = split(filePath);
  const base = getBase(folders);
  if (kind !== 'relative' || file.root.toLowerCase() !== base.root.toLowerCase()) {
    return { link: filePath, kind: 'absolute' };
  }
  const parted = base.steps.findIndex((step, index) => step !== file.steps[index]);
  const shared = parted === -1 ? base.steps.length : parted;
  return { link: [...base.steps.slice(shared).map(() => '..'), ...file.steps.slice(shared)].join('/'), kind };
};

export const getLinkKind = (link: string): LinkKind =>
  isAddress(link) ? 'link' : link.startsWith('file://') || split(link).root ? 'absolute' : 'relative';

/**
 * The other computer that reading a path would call. A web server is "far"; one that shares its folders is "\\far":
 * Windows hands that the person's login, so leave to call the one is none to call the other.
 */
export const findHost = (filePath: string): string | undefined => {
  if (isAddress(filePath)) return URL.parse(filePath)?.host ?? filePath;

  const name = /^[/\\]{2,}([^/\\]+)/.exec(filePath)?.[1];
  if (name === undefined || /^\\\\\?\\[a-z]:\\/i.test(filePath)) return undefined;
  // Behind these two, the name of a computer may stand anywhere.
  return name === '?' || name === '.' ? filePath : `\\\\${name.toLowerCase()}`;
};

/** "../people.json#/definitions/address". Folders may have such a sign in their names, too. */
export const splitReference = (reference: string): { readonly link: string; readonly fragment: string } => {
  const [, link = reference, fragment = ''] = /^(.*?)#(\/.*|[^/\\.]*)$/s.exec(reference) ?? [];
  return { link, fragment: fragment || '/' };
};

const toAddress = (link: string, base: string): string => {
  const { href = '' } = URL.parse(link.replace(/^(file:\/*|[a-z]:)/i, '/').replaceAll('\\', '/'), base) ?? {};
  // Anything else would be taken for a path of this computer.
  return isAddress(href) ? href : (URL.parse(`/${encodeURIComponent(link)}`, base)?.href ?? base);
};

const fromFileAddress = (address: string): string =>
  withoutEscapes(address.replace(/^file:(\/\/(?=\/))?/, '').replace(/^\/(?=[a-z]:)/i, ''));

interface Path {
  /** Empty for a relative one. */
  readonly root: string;
  readonly steps: readonly string[];
}

const getBase = ({ currentModelPath, defaultModelPath }: ModelFolders): Path => {
  const { root, steps } = split(currentModelPath || defaultModelPath);
  return { root, steps: currentModelPath ? steps.slice(0, -1) : steps };
};

const split = (path: string): Path => {
  const [root = ''] = /^([/\\]{2}|[a-z]:[/\\]|[/\\])/i.exec(path) ?? [];
  const steps = path.slice(root.length).split(/[/\\]/);
  return { root: root === '/' ? root : root.replaceAll('/', '\\'), steps: steps.filter((step) => !/^\.?$/.test(step)) };
};

const join = (root: string, steps: readonly string[]): string => {
  const kept: string[] = [];
  for (const step of steps) {
    if (step === '..') kept.pop();
    else kept.push(step);
  }
  return root + kept.join(root.endsWith('\\') ? '\\' : '/');
};
