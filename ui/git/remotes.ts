import { getDefaultRemote } from '../../common/git/remoteAddress.ts';
import type { RemoteRecord } from '../../common/git/records.ts';
import type { RecentRepository } from '../lifecycle/recent/recentFiles.ts';

/** Where a browser shows the repository. Nothing for one that no server has. */
export const getWebAddress = ({ refData }: Pick<RemoteRecord, 'refData'>): string | undefined => {
  if (!refData) return undefined;
  const { protocol, host, owner, name } = refData;
  // The port of a shell or of git itself says nothing about the web server.
  const [scheme, server] = protocol === 'http' || protocol === 'https' ? [protocol, host] : ['https', dropPort(host)];
  return `${scheme}://${[server, owner, name].filter(Boolean).join('/')}`;
};

const dropPort = (host: string): string => host.replace(/:\d+$/, '');

export const mapRecentRepo = (path: string, remotes: readonly RemoteRecord[]): RecentRepository => {
  const { owner, name } = getDefaultRemote(remotes)?.refData ?? {};
  const end = Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\'));
  return {
    path,
    pathToFolder: path.slice(0, end),
    folderName: path.slice(end + 1),
    hasRemote: remotes.length > 0,
    remoteLabel: remotes.length === 0 ? 'local' : owner && name ? `${owner}/${name}` : null,
  };
};
