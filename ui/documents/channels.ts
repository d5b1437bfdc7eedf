import type { StartRecord } from '../../common/channels/windows.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { DocumentationSelection } from '../../formats/documentation/request.ts';
import type { Progress } from '../frame/longRun/longRun.ts';
import type { WindowState } from '../store/state.ts';
import type { DocumentRequest } from './writeDocument.ts';

/** A window has one document written at a time, in a worker that the main process starts for it. */
export interface DocumentChannels {
  'documents:write': (work: DocumentWork) => void;
  /** Ends the worker. The request that waits for it is cancelled. */
  'documents:cancel': () => void;
}

/** All that a document is made of, as it can be sent. */
export interface DocumentWork {
  readonly request: Omit<DocumentRequest, 'selection'>;
  readonly selection: Readonly<Record<keyof DocumentationSelection, readonly string[] | boolean>>;
  readonly start: StartRecord;
  readonly state: Pick<WindowState, 'mainModel' | 'layout' | 'options' | 'targetOptions' | 'openFile'>;
  readonly targets: readonly TargetConfigs[];
}

declare module '../../common/messages/channels.ts' {
  interface Channels extends DocumentChannels {
    'documents:progress': (progress: Progress) => void;
  }
}
