import type { TargetConfigs } from '../../../config/target.ts';
import type { Id } from '../../../model/ids.ts';
import type { Model } from '../../../model/model.ts';
import type { View } from '../../../model/view.ts';

export interface ViewStatementChannels {
  /** The view that a query describes. Fails when nothing in the query is a column. */
  'ddl:parseViewStatement': (request: ViewStatement) => View;
}

declare module '../../../common/messages/channels.ts' {
  interface Channels extends ViewStatementChannels {}
}

export interface ViewStatement {
  /** Serialized. */
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly viewId: Id;
  readonly statement: string;
}
