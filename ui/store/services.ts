import type { Host } from '../host/host.ts';

/** What operations may ask for besides the state. A test hands over its own. */
export interface WindowServices {
  readonly host: Host;
}
