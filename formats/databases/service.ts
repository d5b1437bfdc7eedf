import type { PlainError } from '../../common/messages/plainError.ts';
import type { ConnectionInfo } from '../../config/connections/connection.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { RecordSampling } from '../documents/sampling.ts';
import type { PartsRequest, ReadResult } from '../reading/reader.ts';

/**
 * Connects to one kind of server. It runs in its own process, which ends with the session: a cancellation, a failure or
 * a silence beyond the time limit ends that process with every socket and tunnel. Documents never leave it.
 *
 * An expected failure is an `Error` with a sentence. It may have a `code` ("noConnection" if the server wasn't reached
 * or refused the login), a `customMsgCode` (the key of a text to show instead), a `title` and a `type` ("warning").
 */
export type DatabaseService = (context: ServiceContext) => Promise<OpenDatabase>;

export interface ServiceContext {
  readonly connection: ConnectionInfo;
  readonly target: TargetConfigs;
  readonly settings: SessionSettings;
  /** Writes to the log of the run. Secrets are masked there. */
  readonly log: (kind: 'info' | 'error', title: string, data?: unknown) => void;
  /** Shows progress to the person. Each call restarts the time limit. */
  readonly report: (progress: DatabaseProgress) => void;
  /**
   * The address of the proxy for a server's address, with its login if that is known. If the proxy has refused it, the
   * person is asked for another login. Nothing if they give none.
   */
  readonly findProxy: (address: string, wasRefused?: boolean) => Promise<string | undefined>;
  readonly signIn: SignIn;
}

/** A login in the person's own browser. The time limit is paused meanwhile. */
interface SignIn {
  /** Returns the port that the browser will return to, which is part of the address. */
  listen(port?: number): Promise<number>;
  open(url: string): Promise<BrowserLogin>;
  /** A login by OAuth, without calling `listen` before. The address has `client_id` and `scope`. */
  authorize(url: string): Promise<CodeGrant>;
}

export interface BrowserLogin {
  readonly token: string;
  readonly externalBrowserQuery: Readonly<Record<string, string>>;
}

/** The parameters for a token endpoint. */
export type CodeGrant = Readonly<Record<'grant_type' | 'code' | 'redirect_uri' | 'code_verifier', string>>;

export interface SessionSettings {
  readonly recordSamplingSettings: RecordSampling;
  readonly pagination: { readonly enabled: boolean; readonly value: number };
  /** In milliseconds, for one request to the server. A session without any progress for a little longer is ended. */
  readonly queryRequestTimeout: number;
  /** The same limit for scripts. Only plugins need it: a session that applies a script has this as its own limit. */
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

/** A connected server. It implements the steps that it needs, which are called in this order, one at a time. */
export interface OpenDatabase {
  /** Needed if a successful connection doesn't prove that the settings are right. */
  test?(): Promise<void>;
  /** Returns a remark on settings that work, but may not do what the person expects. */
  validate?(): Promise<string | undefined>;
  parseConnectionString?(text: string): Promise<ConnectionInfo>;
  /**
   * Lists databases, of which the person chooses one. For a data dictionary, the one that was used last comes first,
   * since its id is known.
   */
  listDatabases?(lastId?: string): Promise<readonly string[]>;
  listDocumentKinds?(choices: Choices): Promise<readonly DocumentKinds[]>;
  /** Needed if listing all entities would take too long: they are then listed container by container. */
  listContainers?(choices: Choices): Promise<readonly string[]>;
  listEntities(request: ListingRequest): Promise<readonly ContainerListing[]>;
  listVersions?(request: { readonly container: string; readonly entity: string }): Promise<readonly EntityVersion[]>;
  /**
   * Reads the selected entities. The parts must include the containers that their entities and views refer to by
   * `bucketId`.
   */
  read(selection: Selection, request: PartsRequest): Promise<ReadResult>;
  /** A storage or a registry implements these two instead of listing entities. */
  listFiles?(request: FolderRequest): Promise<FilePortion>;
  download?(request: DownloadRequest): Promise<readonly DownloadedFile[]>;
  apply?(request: ApplyRequest): Promise<ApplyResult | undefined>;
  close(): Promise<void>;
}

/** The person's choices in earlier steps. */
export interface Choices {
  readonly database?: string | undefined;
  /** For each container, the field whose values tell the kinds of documents. Empty for none. */
  readonly documentKinds?: Readonly<Record<string, { readonly documentKindName: string }>> | undefined;
}

export interface DocumentKinds {
  readonly bucketName: string;
  /** Fields that are likely to be it. */
  readonly documentList?: readonly string[];
  readonly otherDocKinds?: readonly string[];
  readonly documentKind?: string;
  readonly preSelectedDocumentKind?: boolean;
  readonly status?: ContainerStatus;
}

/** The reason why a container can't be read. */
type ContainerStatus = 'authFailed' | 'hasError';

export interface ListingRequest extends Choices {
  readonly includeSystemCollection: boolean;
  /** One of the containers from `listContainers`. */
  readonly container?: string;
  /** Whether to continue a listing that ended with `loadMore`. */
  readonly isNextPage?: boolean;
}

export interface ContainerListing {
  /** Empty if the server has no containers. */
  readonly dbName: string;
  readonly dbCollections?: readonly string[];
  readonly views?: readonly string[];
  readonly status?: ContainerStatus;
  readonly disabledTooltip?: string;
  /** Whether its entities are only listed on request. */
  readonly loadChildren?: boolean;
  /** Whether this isn't a container, but stands for further pages. */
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
  /** The criteria as the person wrote them: "{}". */
  readonly queryCriteria?: string;
  readonly sortCriteria?: string;
  /** The check boxes that the target adds, by keyword. */
  readonly targetOptions?: Readonly<Record<string, boolean>>;
}

/** A selection with all that the server has listed, which it isn't told again. */
export interface ListedSelection extends Selection {
  readonly listed?: readonly ContainerListing[];
}

export interface ChosenContainer {
  readonly name: string;
  readonly entities: readonly string[];
  readonly views: readonly string[];
  /** The chosen versions by entity. Others are read in their latest version. */
  readonly versions?: Readonly<Record<string, readonly EntityVersion[]>>;
}

export interface FolderRequest {
  /** The path of a listed folder. Empty for the start of the connection. */
  readonly folder: string;
  readonly cursor?: string | undefined;
}

export interface FilePortion {
  readonly entries: readonly CloudEntry[];
  /** Needed for the next portion, if there is one. */
  readonly cursor?: string | undefined;
}

export interface CloudEntry {
  /** A subject is a schema of a registry, with its versions. */
  readonly kind: 'folder' | 'file' | 'subject';
  /** The path. Those of folders end with a slash. */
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
  /** A folder from the main process, which is removed with the session. */
  readonly folder: string;
}

/**
 * `origin` is the path that the person knows, `path` that of the copy, and `name` the copy's real name, which may not
 * be safe for a file.
 */
export type DownloadedFile =
  | { readonly origin: string; readonly name: string; readonly path: string; readonly format: 'json' | 'plugin' }
  | { readonly origin: string; readonly error: PlainError };

export interface ApplyRequest {
  readonly script: string;
  /** One of the databases from `listDatabases`. */
  readonly database?: string | undefined;
  /** Whether missing types may be created in a data dictionary. */
  readonly mayCreateTypes?: boolean;
  /** Whether assets in a data dictionary may be replaced that were published from another model. */
  readonly mayReplaceAssets?: boolean;
  /** The kind of script, and its format. */
  readonly kindKey?: string;
  readonly format?: string | undefined;
  /** The containers of the script, since not all of their properties appear in statements. */
  readonly containers?: readonly Readonly<Record<string, unknown>>[];
  /** The names of all indexes in the model, by table, including those that aren't in this script. */
  readonly indexNames?: Readonly<Record<string, readonly string[]>>;
  /**
   * Whether indexes may be dropped that the model lacks or has changed. If it isn't set and there are any, the service
   * does nothing and fails with the code "dropsIndexes" and their names as message.
   */
  readonly mayDropIndexes?: boolean;
  /** What a plugin's code gets in addition to the script. */
  readonly forPlugin?: Readonly<Record<string, unknown>> & {
    /** Samples by the id of an entity, as JSON texts. */
    readonly entitiesData?: Readonly<Record<string, { readonly documents: readonly string[] }>>;
  };
}

export interface ApplyResult {
  /** For a data dictionary: the assets of the model's objects, by the ids of the objects. */
  readonly published?: { readonly domainId: string; readonly assetIds: Readonly<Record<string, string>> };
  /** Shown instead of the list of steps. */
  readonly table?: ResultTable;
  /** Indexes that the model lacks or has changed, and that weren't dropped. */
  readonly keptIndexes?: readonly string[];
  /** Parts of the script that the server didn't get, a sentence each. */
  readonly warnings?: readonly string[];
  /** Parts of the server that haven't changed although nothing failed, a sentence each. */
  readonly remarks?: readonly string[];
}

export interface ResultTable {
  readonly title?: string | undefined;
  /** The titles of the columns, by the keys of the rows. */
  readonly columns: Readonly<Record<string, string>>;
  readonly rows: readonly Readonly<Record<string, string>>[];
  /** If it is set, the table can be saved. */
  readonly exportFileName?: string | undefined;
}
