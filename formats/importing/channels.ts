import type { PlainError } from '../../common/messages/plainError.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Model } from '../../model/model.ts';
import type { SourceKind } from '../../modelling/lineage/sourceKinds.ts';
import type { ImportFormat, SourceFormat } from './formats.ts';
import type { Question, ReadOptions, ReadResult } from '../reading/reader.ts';

/** A window reads one list of files at a time, in a worker that the main process starts for it. */
export interface ImportingChannels {
  'importing:read': (request: FilesToRead) => readonly FileOutcome[];
  /** Ends the worker. Whoever waits for it gets a cancellation. */
  'importing:cancel': () => void;
  /** To the question that the window was pushed last. */
  'importing:answer': (answer: boolean) => void;
}

declare module '../../common/messages/channels.ts' {
  interface Channels extends ImportingChannels {
    'importing:loadReader': (need: ReaderNeed) => void;
    'importing:progress': (progress: ReadProgress) => void;
    /** The worker asks it of the main process, which pushes it to the window. */
    'importing:question': (question: Question) => boolean;
  }
}

export interface ReaderNeed extends Pick<ReadOptions, 'dialect'> {
  readonly format: ImportFormat;
}

export interface FilesToRead {
  readonly files: readonly ChosenFile[];
  /** Serialized. */
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly options: ReadOptions;
}

export interface ChosenFile {
  readonly path: string;
  readonly format: ImportFormat;
  /** For the copy of a file on a server: its name there. What it refers to means no file of this computer. */
  readonly remoteName?: string;
  /** For a copy that doesn't last: where its original is, for lineage. */
  readonly origin?: string;
}

export type FileOutcome = ReadFile | FailedFile;

export interface ReadFile {
  /** Of a server, the name of the connection. */
  readonly path: string;
  readonly format: SourceFormat;
  readonly result: ReadResult;
  /** What lineage notes, where format and path don't tell. */
  readonly lineage?: { readonly kind: SourceKind; readonly path: string };
  readonly origin?: string;
  /** The group that a registry has it in, which becomes its container. */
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
