import type {} from '../../common/channels/ddl.ts';
import { withWorker } from '../../main/processes/startWorker.ts';
import { createDumpOfTables, createDumpOfViews } from './largeDdl.ts';
import { medianTime, type Measure } from './measure.ts';

/** A whole process each time: nothing is warm when a person imports one script. */
const parseInNewWorker = async (ddl: string): Promise<void> => {
  await withWorker({ name: 'ddlRevEngWorker' }, (worker) => worker.request('ddl:parse', { ddl, typeOfDb: 'postgres' }));
};

const measureDump = (name: string, ddl: string): Measure => ({
  name: `${name}, ${(ddl.length / 1e6).toFixed(1)} MB`,
  run: () => medianTime(() => parseInNewWorker(ddl)),
});

export const measures: readonly Measure[] = [
  { name: 'start of the worker, one statement', run: () => medianTime(() => parseInNewWorker('SELECT 1;')) },
  measureDump('PostgreSQL dump of 800 tables', createDumpOfTables()),
  measureDump('PostgreSQL dump of 2,000 views', createDumpOfViews()),
];
