/*
 * Connects both ArchiMate formats to the script writers. Each describes the model in the same way
 * first, so the formats differ only in their XML.
 */
import type { ScriptWriter } from '../writing/writer.ts';
import { describeModel } from './describeModel.ts';
import { writeArchimate } from './writeArchimate.ts';
import { writeOpenExchange } from './writeOpenExchange.ts';

/** One file of the whole model. */
export const archimateWriter: ScriptWriter = {
  model: (job, containers) => writeArchimate(describeModel(job, containers)),
};

export const openExchangeWriter: ScriptWriter = {
  model: (job, containers) => writeOpenExchange(describeModel(job, containers)),
};
