import type { ConnectionInfo } from '../../config/connections/connection.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Model } from '../../model/model.ts';
import type { Question, ReadOptions, ReadResult } from '../reading/reader.ts';
import type {
  ApplyRequest,
  ApplyResult,
  BrowserLogin,
  Choices,
  CodeGrant,
  ContainerListing,
  DatabaseProgress,
  DocumentKinds,
  DownloadedFile,
  DownloadRequest,
  EntityVersion,
  FilePortion,
  FolderRequest,
  ListingRequest,
  OpenDatabase,
  Selection,
  SessionSettings,
} from './service.ts';

/**
 * The steps of a window's only session. The main process forwards each to the session's worker, and watches the time
 * limit.
 */
export interface SessionChannels {
  /** Ends an earlier session, and returns the steps that the service supports. */
  'databases:open': (request: SessionRequest) => readonly (keyof OpenDatabase)[];
  'databases:test': () => void;
  'databases:validate': () => string | undefined;
  'databases:parseConnectionString': (text: string) => ConnectionInfo;
  'databases:listDatabases': (lastId?: string) => readonly string[];
  'databases:listDocumentKinds': (choices: Choices) => readonly DocumentKinds[];
  'databases:listContainers': (choices: Choices) => readonly string[];
  'databases:listEntities': (request: ListingRequest) => readonly ContainerListing[];
  'databases:listVersions': (request: {
    readonly container: string;
    readonly entity: string;
  }) => readonly EntityVersion[];
  'databases:read': (request: DatabaseToRead) => ReadResult;
  'databases:listFiles': (request: FolderRequest) => FilePortion;
  'databases:download': (
    request: Omit<DownloadRequest, 'folder'> & { readonly folder?: string },
  ) => readonly DownloadedFile[];
  'databases:apply': (request: ApplyRequest) => ApplyResult | undefined;
  /** Never fails. A step that is still running is cancelled. */
  'databases:close': () => void;
}

export interface DatabaseChannels extends SessionChannels {
  /** Answers the question that was last pushed to the window. */
  'databases:answer': (answer: boolean | readonly string[]) => void;
}

declare module '../../common/messages/channels.ts' {
  interface Channels extends DatabaseChannels {
    'databases:progress': (progress: DatabaseProgress) => void;
    /** The worker asks the main process, which pushes the question to the window. */
    'databases:question': (question: Question) => boolean | readonly string[];
    /** Asks whether an SSH server is the right one, from the worker to the main process to the window. */
    'databases:trustServer': (server: SshServer) => boolean;
    /** Pushed to the window when the person's browser opens, and when the login there has ended. */
    'databases:signingIn': (isSigningIn: boolean) => void;
    /** Requests of the worker to the main process. */
    'databases:listenForSignIn': (request: { readonly port: number | undefined }) => number;
    'databases:signIn': (request: { readonly url: string }) => BrowserLogin;
    'databases:authorize': (request: { readonly url: string }) => CodeGrant;
    'databases:findProxy': (request: { readonly address: string; readonly wasRefused: boolean }) => string | undefined;
  }
}

export interface SessionRequest {
  readonly connection: ConnectionInfo;
  /** The target as text. */
  readonly target: TargetConfigs;
  readonly settings: SessionSettings;
  /** The key in the table of services, if it isn't the target's link. */
  readonly service?: string | undefined;
  /** The log of the session. When left out, that of reverse engineering. */
  readonly log?: 'forwardEngineering' | undefined;
}

export interface SshServer {
  readonly host: string;
  readonly port: number;
  /** "ssh-ed25519" */
  readonly keyType: string;
  /** "SHA256:…" */
  readonly fingerprint: string;
}

interface DatabaseToRead {
  readonly selection: Selection;
  /** The model without its items. */
  readonly model: Model;
  readonly options: ReadOptions;
}
