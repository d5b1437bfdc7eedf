import coerce from 'semver/functions/coerce.js';
import gt from 'semver/functions/gt.js';
import rcompare from 'semver/functions/rcompare.js';
import valid from 'semver/functions/valid.js';
import type { PluginRegistrySetting, RegisteredPlugin } from '../../common/channels/plugins.ts';
import type { PackageFile } from '../../config/plugins/pluginTree.ts';
import type { HttpClient } from '../http/httpClient.ts';
import { writeLog } from '../log/writeLog.ts';
import { isCompatible } from './compatibility.ts';
import { logoFile } from './logo.ts';

/** An entry of the registry's own file. */
interface RegistryEntry {
  readonly author: string;
  readonly name: string;
  readonly version?: string;
  readonly repository?: string;
}

interface RegistrySources {
  readonly http: Pick<HttpClient, 'get'>;
  readonly registry: PluginRegistrySetting;
}

/** Where the code host keeps single files, answers questions and offers archives. */
const codeHost = {
  filesAddress: 'https://raw.githubusercontent.com',
  apiAddress: 'https://api.github.com',
  siteAddress: 'https://github.com',
};

/** Plugins that the registry lists. One whose package file is missing on the code host can't be installed either. */
export const getRegistryPlugins = async ({ http, registry }: RegistrySources): Promise<readonly RegistryListing[]> => {
  const { filesAddress } = { ...codeHost, ...registry };
  const list =
    (await getJson<{ readonly plugins?: readonly RegistryEntry[] }>(http, registry.listAddress)).plugins ?? [];
  const found = await Promise.all(
    list.map(async ({ author, name, version, repository }): Promise<readonly RegistryListing[]> => {
      if (!version) return [];
      const folder = `${filesAddress}/${author}/${name}/${version}`;
      const icon_url = `${folder}/${logoFile}`;
      const packageFile = await getJson<PackageFile>(http, `${folder}/package.json`).catch(() => undefined);
      return packageFile
        ? [
            {
              ...describePackage({ ...packageFile, name }),
              version,
              author,
              icon_url,
              ...(repository && { repository }),
            },
          ]
        : [];
    }),
  );
  return found.flat();
};

export type RegistryListing = Omit<RegisteredPlugin, 'isInstalled' | 'isUpdate'>;

export const compareWithInstalled = (listing: RegistryListing, installed: readonly PackageFile[]): RegisteredPlugin => {
  const present = installed.find(({ name }) => name === listing.name);
  return {
    ...listing,
    isInstalled: present !== undefined,
    isUpdate: present !== undefined && isNewer(listing.version, present),
  };
};

export const describePackage = (packageFile: PackageFile) => ({
  name: packageFile.name,
  title: String(packageFile.contributes?.target?.['title'] ?? packageFile.name),
  isCompatible: isCompatible(packageFile),
  ...(packageFile.version && { version: packageFile.version }),
  ...(typeof packageFile['description'] === 'string' && { description: packageFile['description'] }),
});

/** 1.10.0 is newer than 1.2.0. Versions that can't be compared tell nothing. */
const isNewer = (version: string, { name, version: installed = '' }: PackageFile): boolean => {
  if (valid(version) && valid(installed)) return gt(version, installed);
  writeLog({ kind: 'warn', title: `Error during ${name} plugin update`, data: { version, installed } });
  return false;
};

/** The address of the archive to install: what the author released, or else the code at that version. */
export const getPluginDownloadUrl = async (
  { http, registry }: RegistrySources,
  { author, name, version }: Pick<RegisteredPlugin, 'author' | 'name' | 'version'>,
): Promise<string> => {
  const { apiAddress, siteAddress } = { ...codeHost, ...registry };
  const getLatest = async <Item>(
    kind: 'releases' | 'tags',
    versionOf: (item: Item) => string,
  ): Promise<Item | undefined> => {
    const items = await getJson<readonly Item[]>(http, `${apiAddress}/repos/${author}/${name}/${kind}`);
    const numberOf = (item: Item) => coerce(versionOf(item)) ?? '0.0.0';
    return items.toSorted((left, right) => rcompare(numberOf(left), numberOf(right)))[0];
  };

  let address: string | undefined;
  try {
    const release = await getLatest<Release>('releases', ({ tag_name }) => tag_name);
    const tag = release?.assets.length === 0 ? await getLatest<Tag>('tags', (item) => item.name) : undefined;
    address = release?.assets[0]?.browser_download_url ?? tag?.zipball_url;
  } catch (error) {
    writeLog({ kind: 'error', title: 'Installing plugin', data: error });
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

/** A company's network may answer every request with a page of its own. */
const getJson = async <Content extends object>(http: Pick<HttpClient, 'get'>, address: string): Promise<Content> => {
  const { body } = await http.get(address, { timeout: 30_000 });
  if (typeof body === 'object' && body !== null) return body as Content;
  throw new Error(`This is no JSON data.\nURL: ${address}\nResponse body:\n${String(body).slice(0, 2500)}`);
};
