import { isAddress } from '../../common/address.ts';
import { withoutEscapes } from '../../common/withoutEscapes.ts';
import type { Definition } from '../../model/field.ts';

export type LinkKind = 'relative' | 'absolute' | 'link';

/**
 * Another file, as a model refers to it. The kind only says how it was chosen; the text alone decides how it is read.
 */
export type FileLink = Pick<Definition, 'link' | 'kind'>;

/** The folders that relative paths of definitions start from. */
export interface ModelFolders {
  /** The path or address of the model's own file; empty while there is none. */
  readonly currentModelPath: string;
  /** The folder for models without a file. */
  readonly defaultModelPath: string;
}

/** The full path or address of a linked file. Links in a file from the web lead to the web. */
export const getPathToFile = ({ link = '' }: FileLink, folders: ModelFolders): string => {
  if (isAddress(link)) return link;
  if (isAddress(folders.currentModelPath)) return toAddress(link, folders.currentModelPath);

  const path = link.startsWith('file://') ? fromFileAddress(link) : link;
  const { root, steps } = split(path);
  if (root) return join(root, steps);

  const base = getBase(folders);
  return join(base.root, [...base.steps, ...steps]);
};

/**
 * The text by which a model refers to a file. A relative path has slashes on every system, and there is none to another
 * disk.
 */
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
 * The other computer that would be contacted to read a path. For a web server that is "far", for shared folders
 * "\\far": Windows sends the person's login to the latter, so permission for one doesn't include the other.
 */
export const findHost = (filePath: string): string | undefined => {
  if (isAddress(filePath)) return URL.parse(filePath)?.host ?? filePath;

  const name = /^[/\\]{2,}([^/\\]+)/.exec(filePath)?.[1];
  if (name === undefined || /^\\\\\?\\[a-z]:\\/i.test(filePath)) return undefined;
  // After these two prefixes, the name of a computer may stand anywhere, so the whole path counts.
  return name === '?' || name === '.' ? filePath : `\\\\${name.toLowerCase()}`;
};

/** Splits a reference such as "../people.json#/definitions/address". The names of folders may contain a "#", too. */
export const splitReference = (reference: string): { readonly link: string; readonly fragment: string } => {
  const [, link = reference, fragment = ''] = /^(.*?)#(\/.*|[^/\\.]*)$/s.exec(reference) ?? [];
  return { link, fragment: fragment || '/' };
};

const toAddress = (link: string, base: string): string => {
  const { href = '' } = URL.parse(link.replace(/^(file:\/*|[a-z]:)/i, '/').replaceAll('\\', '/'), base) ?? {};
  // Anything else would be read as a path on this computer.
  return isAddress(href) ? href : (URL.parse(`/${encodeURIComponent(link)}`, base)?.href ?? base);
};

const fromFileAddress = (address: string): string =>
  withoutEscapes(address.replace(/^file:(\/\/(?=\/))?/, '').replace(/^\/(?=[a-z]:)/i, ''));

interface Path {
  /** Empty for a relative path. */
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
