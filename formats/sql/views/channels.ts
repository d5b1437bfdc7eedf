import type { PlainError } from '../../../common/messages/plainError.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import type { Id } from '../../../model/ids.ts';
import type { Model } from '../../../model/model.ts';
import type { View } from '../../../model/view.ts';

export interface ViewStatementChannels {
  /** Reads the views that queries describe, in their order. */
  'ddl:parseViewStatements': (request: ViewStatements) => readonly ParsedStatement[];
}

export interface ParsedStatement {
  /** Nothing for a query without columns. */
  readonly view?: View | undefined;
  /** Why a query can't be read, or its first part that can't. The columns may have been found all the same. */
  readonly error?: PlainError | undefined;
}

declare module '../../../common/messages/channels.ts' {
  interface Channels extends ViewStatementChannels {}
}

export interface ViewStatements extends Pick<ViewStatement, 'target' | 'model'> {
  readonly statements: readonly Pick<ViewStatement, 'viewId' | 'statement'>[];
}

export interface ViewStatement {
  /** The target as text. */
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly viewId: Id;
  readonly statement: string;
}
