import { isAddress } from '../../common/address.ts';
import { withoutEscapes } from '../../common/withoutEscapes.ts';
import type { CloudConnection } from '../../config/connections/cloudConnections.ts';
import type { ScriptFormat } from '../../config/registry/scriptKind.ts';
import type { ByteRange } from '../../formats/clouds/portions.ts';
import type { CloudEntry, FilePortion, FolderRequest, ServiceContext } from '../../formats/databases/service.ts';
import type { ScriptEntry } from '../../formats/schemaRegistries/parseScript.ts';
import type { SendRequest } from '../databases/serverRequests.ts';

export interface StoreContext extends Pick<ServiceContext, 'signIn'> {
  readonly connection: CloudConnection;
  /** Sends the requests of all clients, so that each uses the person's proxy, certificates and time limit. */
  readonly send: SendRequest;
}

/** Paths begin at the container, whatever the address of the connection. */
export interface Storage {
  readonly location: Location;
  list(request: FolderRequest): Promise<FilePortion>;
  readRange(path: string, range: ByteRange): Promise<Uint8Array>;
}

export interface Registry {
  list(request: FolderRequest): Promise<FilePortion>;
  listVersions(path: string): Promise<readonly number[]>;
  /** When left out, the latest version. */
  getSchema(path: string, version?: string): Promise<RegisteredSchema>;
  /** Registers a schema, and returns its name in the registry. */
  applySchema(entry: ScriptEntry, format: Partial<ScriptFormat>): Promise<string>;
}

export interface RegisteredSchema {
  /** "AVRO", "JSON", "PROTOBUF" */
  readonly type: string;
  readonly text: string;
  /** All schemas that it depends on, each before those that use it, by their names there. */
  readonly references?: readonly { readonly name: string; readonly text: string }[];
}

/** The number of files in one response of a storage. */
export const portionLength = 1000;

export interface Location {
  /** Nothing for the default server. */
  readonly origin: string | undefined;
  readonly container: string;
  /** Empty, or with a slash at its end. */
  readonly folder: string;
}

/** "bucket/folder", "s3://bucket/folder" or "https://server/bucket/folder". */
export const parseLocation = (path = ''): Location => {
  const url = isAddress(path) ? URL.parse(path) : undefined;
  const named = url ? withoutEscapes(url.pathname) : path.replace(/^\w+:\/\//, '');
  const [container = '', ...folders] = named.split('/').filter(Boolean);
  return { origin: url?.origin, container, folder: folders.map((name) => `${name}/`).join('') };
};

export const toFolder = (path: string): CloudEntry => ({ kind: 'folder', path, name: getName(path.slice(0, -1)) });

export const toFile = (path: string, size: unknown): CloudEntry => ({
  kind: 'file',
  path,
  name: getName(path),
  size: Number(size ?? 0),
});

const getName = (path: string): string => path.slice(path.lastIndexOf('/') + 1);
