import { withoutEscapes } from '../withoutEscapes.ts';
import type { BranchPlace, RemoteAddress, RemoteRecord } from './records.ts';

/** Nothing for what leads to no host: a folder of this computer, or no address at all. */
export const parseRemoteAddress = (address: string): RemoteAddress | undefined => {
  const [, scheme, authority, path] = /^([a-z+]+):\/\/([^/]*)\/(.*)$/i.exec(address) ?? shortForm(address);
  const protocol = protocols[scheme?.toLowerCase() ?? ''];
  const host = authority?.replace(/^.*@/s, '');
  if (!protocol || !host || path === undefined) return undefined;

  const steps = path
    .replace(/(\.git)?\/*$/, '')
    .split('/')
    .filter(Boolean);
  return { protocol, host: host.toLowerCase(), owner: steps.slice(0, -1).join('/'), name: steps.at(-1) ?? '' };
};

/** "git@host:owner/name.git". The single letter of a disk is no host. */
const shortForm = (address: string): readonly (string | undefined)[] => {
  const [, authority, path] = /^((?:[^/:@]+@)?[^/:@]{2,}):(?!\/\/)(.*)$/.exec(address) ?? [];
  return authority ? [address, 'ssh', authority, path] : [];
};

const protocols: Readonly<Record<string, RemoteAddress['protocol']>> = {
  https: 'https',
  http: 'http',
  ssh: 'ssh',
  'git+ssh': 'ssh',
  'ssh+git': 'ssh',
  git: 'git',
};

/** For logs and screens: a token may stand in the place of the user's name. */
export const maskAddress = (text: string): string => text.replaceAll(/(\bhttps?:\/\/)[^\s/]*@/gi, '$1*****@');

/**
 * Takes the login out of an address that a person has pasted: what git is started with, everybody on the machine can
 * read. A long word in the place of the user's name is a token.
 */
export const splitLogin = (
  address: string,
): { readonly address: string; readonly login?: { readonly username: string; readonly password: string } } => {
  const [, scheme, login = '', place] = /^(https?:\/\/)([^/]*)@([^/@]*(?:\/.*)?)$/is.exec(address) ?? [];
  const [, username = '', password] = /^([^:]*):?(.*)$/s.exec(login)?.map(withoutEscapes) ?? [];
  const isToken = !password && username.length >= 30;
  if (!password && !isToken) return { address };
  return { address: `${scheme}${place}`, login: { username, password: password || username } };
};

/** The one that the application means where it doesn't ask. */
export const getDefaultRemote = <Remote extends Pick<RemoteRecord, 'name'>>(
  remotes: readonly Remote[] = [],
): Remote | undefined => remotes.find(({ name }) => name === 'origin') ?? remotes[0];

/** "origin/orders" */
export const toBranchOfRemote = ({ remoteName, name }: BranchPlace): string => `${maskAddress(remoteName)}/${name}`;

/** The remote that a branch like "origin/feature/orders" belongs to may itself have a slash in its name. */
export const splitRemoteBranch = (branch: string, remoteNames: readonly string[]): BranchPlace | undefined => {
  const remoteName = remoteNames
    .filter((name) => branch.startsWith(`${name}/`))
    .toSorted((a, b) => b.length - a.length)[0];
  return remoteName === undefined ? undefined : { remoteName, name: branch.slice(remoteName.length + 1) };
};
