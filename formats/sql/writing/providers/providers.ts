/*
 * Turns a script job into a DDL job by settling its dialect, then attaching the matching provider
 * and a key check bound to that dialect.
 */
import { readDialect, type WrittenDialect } from '../../../../config/writtenDialect.ts';
import { findKeyFault } from '../../../../modelling/relationships/keyFault.ts';
import type { ScriptJob } from '../../../writing/writer.ts';
import type { DdlJob, DdlProvider } from '../provider.ts';
import { mssqlProvider } from './mssql/mssqlProvider.ts';
import { redshiftProvider } from './redshift.ts';
import { snowflakeProvider } from './snowflake.ts';
import { synapseProvider } from './synapse.ts';

export const withProvider = (job: ScriptJob): DdlJob => {
  // The format's own type wins over the kind's: "redshift" there beats "snowflake" here, and
  // "mssql" applies only if both are null or undefined.
  const ddlType = job.format?.ddlType ?? job.kind.ddlType ?? 'mssql';
  const dialect = readDialect(ddlType);
  if (dialect) {
    const provider = providers[dialect];
    // Overrides any dialect in the job, so keys are judged by the one being written.
    return { ...job, provider, dialect, findKeyFault: (each) => findKeyFault({ ...job, dialect }, each)?.reason };
  }

  throw new Error(`DDL can't be written for "${ddlType}". The dialects are: ${Object.keys(providers).join(', ')}.`);
};

/** By `ddlType`. */
const providers: Readonly<Record<WrittenDialect, DdlProvider>> = {
  mssql: mssqlProvider,
  snowflake: snowflakeProvider,
  redshift: redshiftProvider,
  synapse: synapseProvider,
};
