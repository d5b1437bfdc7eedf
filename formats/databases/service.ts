import type { PlainError } from '../../common/messages/plainError.ts';
import type { ConnectionInfo } from '../../config/connections/connection.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { RecordSampling } from '../documents/sampling.ts';
import type { PartsRequest, ReadResult } from '../reading/reader.ts';

/**
 * Connects to one kind of server. It runs in a process of its own, which ends with the session: a cancel, a failure or
 * a silence beyond the time limit ends that process, and so every socket and tunnel. Documents never leave it.
 *
 * An expected failure is an `Error` with a sentence. It may carry `code` ("noConnection" where the server wasn't
 * reached or refused the login), `customMsgCode` (the key of a text to show instead), `title` and `type` ("warning").
 */
export type DatabaseService = (context: ServiceContext) => Promise<OpenDatabase>;

export interface ServiceContext {
  readonly connection: ConnectionInfo;
  readonly target: TargetConfigs;
  readonly settings: SessionSettings;
  /** Into the log of the run. Secrets are masked on the way. */
  readonly log: (kind: 'info' | 'error', title: string, data?: unknown) => void;
  /** A row for the person who waits. Each one starts the time limit anew. */
  readonly report: (progress: DatabaseProgress) => void;
  /**
   * The address of the proxy for a server's address, with its login where one is known. After the proxy has refused,
   * the person is asked for another login, and nothing comes back if they give none.
   */
  readonly findProxy: (address: string, wasRefused?: boolean) => Promise<string | undefined>;
  readonly signIn: SignIn;
}

/** In the person's own browser. The time limit rests meanwhile. */
interface SignIn {
  /** Answers with the port that the browser is to come back to, which is needed for the address. */
  listen(port?: number): Promise<number>;
  open(url: string): Promise<BrowserLogin>;
  /** By OAuth, with no `listen` before. The address has `client_id` and `scope`. */
  authorize(url: string): Promise<CodeGrant>;
}

export interface BrowserLogin {
  readonly token: string;
  readonly externalBrowserQuery: Readonly<Record<string, string>>;
}

/** In the words of a token endpoint. */
export type CodeGrant = Readonly<Record<'grant_type' | 'code' | 'redirect_uri' | 'code_verifier', string>>;

export interface SessionSettings {
  readonly recordSamplingSettings: RecordSampling;
  readonly pagination: { readonly enabled: boolean; readonly value: number };
  /** In milliseconds, for one request to the server. A session that is silent for a little longer is ended. */
  readonly queryRequestTimeout: number;
  /** The same for scripts. Only plugins are told: a session that applies one has it as its own limit. */
  readonly applyToInstanceQueryRequestTimeout: number;
  readonly includeSystemCollection: boolean;
  readonly includeEmptyCollection: boolean;
}

export interface DatabaseProgress {
  readonly message: string;
  readonly container?: string | undefined;
  readonly entity?: string | undefined;
  /** From 0 to 1. */
  readonly fraction?: number | undefined;
}

/** A server that was reached. It offers the steps that it needs; they are called in this order, one at a time. */
export interface OpenDatabase {
  /** Where being connected doesn't prove yet that the settings are right. */
  test?(): Promise<void>;
  /** A remark on settings that work, but may not do what the person expects. */
  validate?(): Promise<string | undefined>;
  parseConnectionString?(text: string): Promise<ConnectionInfo>;
  /** The person chooses one. That of a data dictionary which they used last comes first: its id is known. */
  listDatabases?(lastId?: string): Promise<readonly string[]>;
  listDocumentKinds?(choices: Choices): Promise<readonly DocumentKinds[]>;
  /** Where listing all entities would take too long: they are then asked for container by container. */
  listContainers?(choices: Choices): Promise<readonly string[]>;
  listEntities(request: ListingRequest): Promise<readonly ContainerListing[]>;
  listVersions?(request: { readonly container: string; readonly entity: string }): Promise<readonly EntityVersion[]>;
  /** Containers that the parts name are theirs to bring, with `bucketId` on entities and views. */
  read(selection: Selection, request: PartsRequest): Promise<ReadResult>;
  /** A storage or a registry has these two in place of entities. */
  listFiles?(request: FolderRequest): Promise<FilePortion>;
  download?(request: DownloadRequest): Promise<readonly DownloadedFile[]>;
  apply?(request: ApplyRequest): Promise<ApplyResult | undefined>;
  close(): Promise<void>;
}

/** What the person has chosen in the steps before. */
export interface Choices {
  readonly database?: string | undefined;
  /** By container, the field whose values tell its kinds of documents apart. Empty for none. */
  readonly documentKinds?: Readonly<Record<string, { readonly documentKindName: string }>> | undefined;
}

export interface DocumentKinds {
  readonly bucketName: string;
  /** The fields that are likely. */
  readonly documentList?: readonly string[];
  readonly otherDocKinds?: readonly string[];
  readonly documentKind?: string;
  readonly preSelectedDocumentKind?: boolean;
  readonly status?: ContainerStatus;
}

/** Why a container can't be read. */
type ContainerStatus = 'authFailed' | 'hasError';

export interface ListingRequest extends Choices {
  readonly includeSystemCollection: boolean;
  /** One of those that `listContainers` gave. */
  readonly container?: string;
  /** After a listing that ended with `loadMore`. */
  readonly isNextPage?: boolean;
}

export interface ContainerListing {
  /** Empty where the server has no containers. */
  readonly dbName: string;
  readonly dbCollections?: readonly string[];
  readonly views?: readonly string[];
  readonly status?: ContainerStatus;
  readonly disabledTooltip?: string;
  /** Its entities are listed when they are asked for. */
  readonly loadChildren?: boolean;
  /** No container: it stands for further pages. */
  readonly loadMore?: boolean;
}

export interface EntityVersion {
  readonly id: string;
  readonly name: string;
  readonly disabled?: boolean;
}

export interface Selection extends Choices {
  readonly containers: readonly ChosenContainer[];
  readonly includeEmptyCollection: boolean;
  readonly includeSystemCollection: boolean;
  readonly inferRelationships?: boolean;
  readonly indexColumnsInSort?: boolean;
  /** As the person wrote them: "{}". */
  readonly queryCriteria?: string;
  readonly sortCriteria?: string;
  /** By keyword, the check boxes that the target adds. */
  readonly targetOptions?: Readonly<Record<string, boolean>>;
}

export interface ChosenContainer {
  readonly name: string;
  readonly entities: readonly string[];
  readonly views: readonly string[];
  /** By entity. One that has none here is read as it is now. */
  readonly versions?: Readonly<Record<string, readonly EntityVersion[]>>;
}

export interface FolderRequest {
  /** The path of one that was listed. Empty for where the connection points. */
  readonly folder: string;
  readonly cursor?: string | undefined;
}

export interface FilePortion {
  readonly entries: readonly CloudEntry[];
  /** Leads to the next portion, where there is one. */
  readonly cursor?: string | undefined;
}

export interface CloudEntry {
  /** A subject is a schema of a registry, with its versions. */
  readonly kind: 'folder' | 'file' | 'subject';
  /** That of a folder ends in a slash. */
  readonly path: string;
  readonly name: string;
  /** In bytes. */
  readonly size?: number;
}

export interface WantedFile extends CloudEntry {
  readonly version?: string;
}

export interface DownloadRequest {
  readonly files: readonly WantedFile[];
  /** The main process gives it, and removes it with the session. */
  readonly folder: string;
}

/** `origin` is what the person knows it as, `path` where its copy lies, `name` what the copy would be called if any name were safe. */
export type DownloadedFile =
  | { readonly origin: string; readonly name: string; readonly path: string; readonly format: 'json' | 'plugin' }
  | { readonly origin: string; readonly error: PlainError };

export interface ApplyRequest {
  readonly script: string;
  /** One of those that `listDatabases` gave. */
  readonly database?: string | undefined;
  /** Whether a data dictionary may get the types that it lacks for the model. */
  readonly mayCreateTypes?: boolean;
  /** Whether it may take assets there that were published from another model. */
  readonly mayReplaceAssets?: boolean;
  /** The kind of script, and its format. */
  readonly kindKey?: string;
  readonly format?: string | undefined;
  /** Those that the script is about: not all that they say has a statement. */
  readonly containers?: readonly Readonly<Record<string, unknown>>[];
  /** By table, the names of all indexes that the model has for it, also of those that this script doesn't hold. */
  readonly indexNames?: Readonly<Record<string, readonly string[]>>;
  /**
   * Whether indexes may go that the model lacks or has otherwise. Where nobody has said so, the service does nothing if
   * any would: its failure has the code "dropsIndexes", and their names as its message.
   */
  readonly mayDropIndexes?: boolean;
  /** What a plugin's code is handed beside the script. */
  readonly forPlugin?: Readonly<Record<string, unknown>> & {
    /** By the id of an entity. Its samples are JSON texts. */
    readonly entitiesData?: Readonly<Record<string, { readonly documents: readonly string[] }>>;
  };
}

export interface ApplyResult {
  /** Of a data dictionary: what the model's objects have become there, by their ids. */
  readonly published?: { readonly domainId: string; readonly assetIds: Readonly<Record<string, string>> };
  /** In place of the list of steps. */
  readonly table?: ResultTable;
  /** Those that the model lacks or has otherwise, and that were not to go. */
  readonly keptIndexes?: readonly string[];
  /** What the script has, but the server didn't get: a sentence each. */
  readonly warnings?: readonly string[];
  /** What stays there as it was, though nothing has failed: a sentence each. */
  readonly remarks?: readonly string[];
}

export interface ResultTable {
  readonly title?: string | undefined;
  /** Their titles, by the keys of the rows. */
  readonly columns: Readonly<Record<string, string>>;
  readonly rows: readonly Readonly<Record<string, string>>[];
  /** With one, the table can be saved. */
  readonly exportFileName?: string | undefined;
}
