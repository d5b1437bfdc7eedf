import coerce from 'semver/functions/coerce.js';
import gt from 'semver/functions/gt.js';
import rcompare from 'semver/functions/rcompare.js';
import type { IncludedPlugin, PluginRegistrySetting, RegisteredPlugin } from '../../common/channels/plugins.ts';
import { toPlainError } from '../../common/messages/plainError.ts';
import type { PackageFile } from '../../config/plugins/pluginTree.ts';
import { isRecord } from '../../model/objects.ts';
import type { HttpClient } from '../http/httpClient.ts';
import { writeLog } from '../log/writeLog.ts';
import { isCompatible } from './compatibility.ts';
import { fetchLogo } from './logo.ts';

/** An entry of the registry's own file. */
interface RegistryEntry {
  readonly author: string;
  readonly name: string;
  readonly version: string;
  readonly repository?: unknown;
}

interface RegistrySources {
  readonly http: Pick<HttpClient, 'get' | 'open'>;
  readonly registry: PluginRegistrySetting;
}

/** The addresses of the code host for single files, API requests and archives. */
const codeHost = {
  filesAddress: 'https://raw.githubusercontent.com',
  apiAddress: 'https://api.github.com',
  siteAddress: 'https://github.com',
};

/**
 * Returns the plugins that are listed in the registry, except those without a package file on the code host, which
 * can't be installed.
 */
export const getRegistryPlugins = async ({ http, registry }: RegistrySources): Promise<readonly RegistryListing[]> => {
  const { filesAddress } = { ...codeHost, ...registry };
  const { plugins } = await getJson<{ readonly plugins?: unknown }>(http, registry.listAddress);
  if (!Array.isArray(plugins)) throw new Error(`This is no list of plugins.\nURL: ${registry.listAddress}`);

  const found = await Promise.all(
    plugins.filter(isEntry).map(async ({ author, name, version, repository }): Promise<readonly RegistryListing[]> => {
      const folder = `${filesAddress}/${author}/${name}/${version}`;
      const [packageFile, icon_url] = await Promise.all([
        getJson<PackageFile>(http, `${folder}/package.json`).catch(() => undefined),
        fetchLogo(http, folder),
      ]);
      if (!packageFile) return [];
      const site = typeof repository === 'string' && { repository };
      return [{ ...describePackage({ ...packageFile, name }), version, author, icon_url, ...site }];
    }),
  );
  return found.flat();
};

const isEntry = (entry: unknown): entry is RegistryEntry =>
  isRecord(entry) && ['author', 'name', 'version'].every((key) => typeof entry[key] === 'string' && entry[key] !== '');

export type RegistryListing = Omit<RegisteredPlugin, 'isInstalled' | 'isUpdate'>;

export const compareWithInstalled = (
  listings: readonly RegistryListing[],
  installed: readonly PackageFile[],
): readonly RegisteredPlugin[] => {
  const listed = new Set(listings.map(({ name }) => name));
  for (const { name } of installed) if (!listed.has(name)) logUnknownVersion(name, 'Unrecognizable plugin');

  return listings.map((listing) => ({ ...listing, ...findInstalled(listing, installed) }));
};

const findInstalled = (
  { name, version }: Pick<RegisteredPlugin, 'name' | 'version'>,
  installed: readonly PackageFile[],
): Pick<RegisteredPlugin, 'isInstalled' | 'isUpdate'> => {
  const present = installed.find((each) => each.name.toUpperCase() === name.toUpperCase());
  return { isInstalled: present !== undefined, isUpdate: present !== undefined && isNewer(version, present) };
};

/** The plugins that come with the application, beside what is installed. */
export const describeIncluded = (
  included: readonly PackageFile[],
  installed: readonly PackageFile[],
): readonly IncludedPlugin[] =>
  included.map(describePackage).map((plugin) => {
    const listing = { ...plugin, version: plugin.version ?? '' };
    return { ...listing, ...findInstalled(listing, installed) };
  });

/**
 * Describes a plugin by its package file. Values with wrong types are ignored, since the file comes from a stranger.
 */
export const describePackage = (packageFile: PackageFile) => {
  const { name, version, description, contributes } = packageFile;
  const title = contributes?.target?.['title'];
  return {
    name,
    title: typeof title === 'string' && title ? title : name,
    isCompatible: isCompatible(packageFile),
    ...(typeof version === 'string' && { version }),
    ...(typeof description === 'string' && { description }),
  };
};

/**
 * Whether a version is newer than the installed one: 1.10.0 is newer than 1.2.0. Versions that can't be compared don't
 * count as newer.
 */
const isNewer = (version: string, { name, version: installed = '' }: PackageFile): boolean => {
  try {
    return gt(version, installed);
  } catch (error) {
    logUnknownVersion(name, toPlainError(error).message);
    return false;
  }
};

const logUnknownVersion = (name: string, reason: string): void =>
  writeLog({ kind: 'warn', title: `Error during ${name} plugin update`, data: reason });

/** Returns the address of the archive to install: the author's release, or else the source code of that version. */
export const getPluginDownloadUrl = async (
  { http, registry }: RegistrySources,
  { author, name, version }: Pick<RegisteredPlugin, 'author' | 'name' | 'version'>,
): Promise<string> => {
  const { apiAddress, siteAddress } = { ...codeHost, ...registry };
  const getLatest = async <Item>(
    kind: 'releases' | 'tags',
    versionOf: (item: Item) => string,
  ): Promise<Item | undefined> => {
    const numberOf = (item: Item) => coerce(versionOf(item)) ?? '0.0.0';
    try {
      const items = await getJson<readonly Item[]>(http, `${apiAddress}/repos/${author}/${name}/${kind}`);
      return items.toSorted((left, right) => rcompare(numberOf(left), numberOf(right)))[0];
    } catch (error) {
      writeLog({
        kind: 'error',
        title: 'Installing plugin',
        data: `Failed to fetch ${kind}: ${toPlainError(error).message}`,
      });
      throw error;
    }
  };

  let address: string | undefined;
  try {
    const release = await getLatest<Release>('releases', ({ tag_name }) => tag_name);
    const tag = release?.assets.length === 0 ? await getLatest<Tag>('tags', (item) => item.name) : undefined;
    address = release?.assets[0]?.browser_download_url ?? tag?.zipball_url;
  } catch {
    return `${siteAddress}/${author}/${name}/archive/${version}.zip`;
  }
  if (!address) throw new Error(`Cannot get ${name} plugin download URL`);
  return address;
};

interface Release {
  readonly tag_name: string;
  readonly assets: readonly { readonly browser_download_url: string }[];
}

interface Tag {
  readonly name: string;
  readonly zipball_url: string;
}

/** Networks of companies may answer every request with a page of their own, which is no JSON. */
const getJson = async <Content extends object>(http: Pick<HttpClient, 'get'>, address: string): Promise<Content> => {
  const { body } = await http.get(address, { timeout: 30_000 });
  if (typeof body === 'object' && body !== null) return body as Content;
  throw new Error(`This is no JSON data.\nURL: ${address}\nResponse body:\n${String(body).slice(0, 2500)}`);
};
