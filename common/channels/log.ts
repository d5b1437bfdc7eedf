/** For processes that write no files: the main process writes their records into its logs. */
export interface LogChannels {
  'log:write': (record: LogRecord) => void;
  /** The path of a log: of the general one where nothing is said. */
  'log:locate': (request: { readonly log?: EngineeringLogName | undefined }) => string;
  /** The folder of the logs, which is there afterwards. */
  'log:prepareFolder': () => string;
  /** Writes all logs into one zip archive. */
  'log:pack': (request: { readonly path: string }) => void;
  /** The machine in a few lines, for a letter to support. */
  'log:describeSystem': () => string;
}

export interface LogRecord {
  readonly kind: LogKind;
  readonly title?: string;
  /** Any JSON data. An error goes through `toPlainError` first, or nothing of it arrives. */
  readonly data?: unknown;
  /** The general log where nothing is said. */
  readonly log?: EngineeringLogName;
  /** Members to mask besides those whose name tells that they are secret. */
  readonly hiddenKeys?: readonly string[];
}

export type LogKind = 'error' | 'simpleError' | 'warn' | 'info' | 'debug';
export type EngineeringLogName = 'forwardEngineering' | 'reverseEngineering';

declare module '../messages/channels.ts' {
  interface Channels extends LogChannels {}
}
