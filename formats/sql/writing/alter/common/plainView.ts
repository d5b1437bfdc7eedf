import type { DdlJob } from '../../provider.ts';
import type { SqlView } from '../../sqlObjects.ts';
import { createViewDdl } from '../../statements.ts';

/** Options that only matter when a view is created don't count as a difference. */
export const writePlainly = (job: DdlJob, view: SqlView): string =>
  createViewDdl(
    { ...job, warn: () => undefined },
    { ...view, properties: { ...view.properties, ifNotExist: false, orReplace: false, copyGrants: false } },
  );
