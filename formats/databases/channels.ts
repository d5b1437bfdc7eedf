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

/** The steps of a window's one session. The main process hands each to the session's worker, and watches the time. */
export interface SessionChannels {
  /** Ends the session before it. Answers with the steps that the service offers. */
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
  /** Never fails. A step that still waits gets a cancellation. */
  'databases:close': () => void;
}

export interface DatabaseChannels extends SessionChannels {
  /** To the question that the window was pushed last. */
  'databases:answer': (answer: boolean | readonly string[]) => void;
}

declare module '../../common/messages/channels.ts' {
  interface Channels extends DatabaseChannels {
    'databases:progress': (progress: DatabaseProgress) => void;
    /** The worker asks it of the main process, which pushes it to the window. */
    'databases:question': (question: Question) => boolean | readonly string[];
    /** Whether an SSH server is the right one. The worker asks it of the main process, which asks the window. */
    'databases:trustServer': (server: SshServer) => boolean;
    /** Pushed to the window when the person's browser opens, and when that is over. */
    'databases:signingIn': (isSigningIn: boolean) => void;
    /** The worker asks these of the main process. */
    'databases:listenForSignIn': (request: { readonly port: number | undefined }) => number;
    'databases:signIn': (request: { readonly url: string }) => BrowserLogin;
    'databases:authorize': (request: { readonly url: string }) => CodeGrant;
    'databases:findProxy': (request: { readonly address: string; readonly wasRefused: boolean }) => string | undefined;
  }
}

export interface SessionRequest {
  readonly connection: ConnectionInfo;
  /** Serialized. */
  readonly target: TargetConfigs;
  readonly settings: SessionSettings;
  /** Its line in the table of services, where that isn't the target's link. */
  readonly service?: string | undefined;
  /** The log that tells of it: that of reverse engineering, unless a script is applied. */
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
  /** Without its items. */
  readonly model: Model;
  readonly options: ReadOptions;
}
