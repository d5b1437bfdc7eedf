import type { TargetConfigs } from '../../../config/target.ts';
import type { Id } from '../../../model/ids.ts';
import type { Model } from '../../../model/model.ts';
import type { View } from '../../../model/view.ts';

export interface ViewStatementChannels {
  /** Reads the view that a query describes. Fails if the query has no columns. */
  'ddl:parseViewStatement': (request: ViewStatement) => {
    readonly view: View;
    /** The first part of the query that can't be read. The columns were found all the same. */
    readonly syntaxError?: string | undefined;
  };
}

declare module '../../../common/messages/channels.ts' {
  interface Channels extends ViewStatementChannels {}
}

export interface ViewStatement {
  /** The target as text. */
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly viewId: Id;
  readonly statement: string;
}
