import type { PlainError } from '../../common/messages/plainError.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Model } from '../../model/model.ts';
import type { SourceKind } from '../../modelling/lineage/sourceKinds.ts';
import type { ImportFormat, SourceFormat } from './formats.ts';
import type { ServerListing } from './serverObjects.ts';
import type { Question, ReadOptions, ReadResult } from '../reading/reader.ts';

/** A window reads one list of files at a time, in a worker that the main process starts for it. */
export interface ImportingChannels {
  'importing:read': (request: FilesToRead) => readonly FileOutcome[];
  /** Ends the worker. The pending request fails as cancelled. */
  'importing:cancel': () => void;
  /** Answers the question that was last pushed to the window. */
  'importing:answer': (answer: boolean) => void;
}

declare module '../../common/messages/channels.ts' {
  interface Channels extends ImportingChannels {
    'importing:loadReader': (need: ReaderNeed) => void;
    'importing:progress': (progress: ReadProgress) => void;
    /** The worker asks the main process, which pushes the question to the window. */
    'importing:question': (question: Question) => boolean;
  }
}

export interface ReaderNeed extends Pick<ReadOptions, 'dialect'> {
  readonly format: ImportFormat;
}

export interface FilesToRead {
  readonly files: readonly ChosenFile[];
  /** The target as text. */
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly options: ReadOptions;
}

export interface ChosenFile {
  readonly path: string;
  readonly format: ImportFormat;
  /** If the file is a copy of one on a server: its name there. Its references don't mean files of this computer. */
  readonly remoteName?: string;
  /** If the file is a temporary copy: the path of the original, for lineage. */
  readonly origin?: string;
}

export type FileOutcome = ReadFile | FailedFile;

export interface ReadFile {
  /** For a server, the name of the connection. */
  readonly path: string;
  readonly format: SourceFormat;
  readonly result: ReadResult;
  /** The source for lineage, where format and path don't tell it. */
  readonly lineage?: { readonly kind: SourceKind; readonly path: string };
  readonly origin?: string;
  /** What else a server has, if that is known. */
  readonly listing?: ServerListing;
  /** The group of a registry that the file belongs to, which becomes its container. */
  readonly group?: string;
}

export interface FailedFile extends ChosenFile {
  /** A read failure with its place, or a bug with its stack. */
  readonly error: PlainError;
}

export interface ReadProgress {
  readonly message: string;
  readonly fraction?: number | undefined;
}
