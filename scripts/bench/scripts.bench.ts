/*
 * Measures writing scripts of many kinds and formats in three situations: files for a whole model,
 * the script of one entity as a panel shows it, and the command line. The list of choices yields
 * the first two kinds of measures, which run in this process and pass through `withPlugin`. The
 * command runs in a process of its own with a temporary home folder. Models come from
 * `createDocument`, which adapts them to the target.
 */
import { spawnSync } from 'node:child_process';
import { cpSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { atOnce } from '../../common/breathe.ts';
import { packTexts } from '../../common/messages/packedTexts.ts';
import { builtInTargets, mongoDbTarget } from '../../config/builtInTargets.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { prepareModelContentForSave } from '../../formats/modelFile/writeModelFile.ts';
import {
  getKind,
  getLevels,
  getWriterKey,
  listKinds,
  listTargetKinds,
  type KindChoice,
} from '../../formats/scripts/kinds.ts';
import { writeScriptFiles } from '../../formats/scripts/scriptFiles.ts';
import type { ScriptRequest } from '../../formats/scripts/writeScript.ts';
import { createPluginRuns } from '../../main/plugins/pluginRuns.ts';
import type { Document } from '../../model/document.ts';
import type { Entity } from '../../model/entity.ts';
import type { Model } from '../../model/model.ts';
import { convertTypesToTarget } from '../../modelling/typeMapping/convertModel.ts';
import { examplePluginFolder, exampleTarget } from '../../testing/examplePlugin.ts';
import { createLargeModel } from '../../testing/largeModel.ts';
import { writeScript } from '../../testing/scriptOf.ts';
import { formatTime, medianTime, type Measure } from './measure.ts';

/**
 * The generated model is made for MongoDB and is returned as it is for that target. For others its
 * types are converted, and `addKeys` may then add items by the target's `link`; without an entry
 * there, the converted model is used.
 */
const createDocument = (to: TargetConfigs, count: number): Document => {
  const { model, layout } = createLargeModel(count);
  if (to === mongoDbTarget) return { layout, model };

  const converted = atOnce(convertTypesToTarget({ from: mongoDbTarget, to }, model));
  return { layout, model: addKeys[to.target.link]?.(converted) ?? converted };
};

/** Adds items without which these scripts would be nearly empty. */
const addKeys: Readonly<Record<string, (model: Model) => Model>> = {
  // Makes the first field of each table its partition key. `with` throws for an empty list, so
  // each table needs at least one field.
  DYNAMODB: (model) => ({
    ...model,
    collections: model.collections!.map(({ properties = [], ...table }) => ({
      ...table,
      properties: properties.with(0, { ...properties[0]!, partitionKey: true }),
    })),
  }),
  // Gives each bucket one index per entity in it, over up to three of the entity's first fields.
  // The entities are grouped once, which avoids a search through all of them for each bucket. A
  // bucket without entities has undefined indexes.
  COUCHBASE: (model) => {
    const byBucket = Map.groupBy(model.collections!, ({ bucketId }) => bucketId);
    const toIndex = ({ id, collectionName, properties = [] }: Entity) => ({
      indxName: collectionName,
      indxType: 'Secondary',
      indxKey: properties.slice(0, 3).map((field) => ({ path: [id, field.id] })),
    });
    return {
      ...model,
      buckets: model.buckets!.map((each) => ({ ...each, indexes: byBucket.get(each.id)?.map(toIndex) })),
    };
  },
};

/** All kinds of scripts in each of their formats. Those that all targets have are only written for MongoDB. */
const choices: readonly KindChoice[] = [...builtInTargets, exampleTarget].flatMap((target) =>
  (target === mongoDbTarget ? listKinds : listTargetKinds)(target).flatMap((kindKey) =>
    (getKind({ target, kindKey }).options ?? [undefined]).map((format) => ({
      target,
      kindKey,
      format: format?.keyword,
    })),
  ),
);

const nameOf = ({ kindKey, format }: KindChoice): string => (format ? `${kindKey} (${format})` : kindKey);

/**
 * Shared by all measures here; the `runId` of each request keeps their calls apart.
 */
const runs = createPluginRuns(() => {});

/** Ends the plugin's process after the run, like a window. */
const withPlugin = async (request: ScriptRequest, work: (request: ScriptRequest) => Promise<unknown>) => {
  const runId = crypto.randomUUID();
  const callPlugin = (method: string, data: unknown) =>
    runs.call({ runId, pluginPath: examplePluginFolder, method, data: packTexts(data) });
  // Only this writer announces a run in advance. The announcement has to come before the work,
  // which makes the calls.
  if (getWriterKey(request) === 'TargetScript') runs.expect();
  // The run is ended even if the work fails, and the failure still reaches the caller.
  await work({ ...request, callPlugin }).finally(() => runs.end(runId));
};

const measureFiles = (choice: KindChoice): Measure => ({
  name: `${nameOf(choice)} of 800 entities`,
  run: () => {
    // Each run uses a new model, for which nothing is cached yet.
    const models = Array.from({ length: 4 }, () => createDocument(choice.target, 800).model);
    // Files are written for the first level that the kind has, or for entities if it lists none.
    const [level = 'entity'] = getLevels(getKind(choice));
    return medianTime(
      () => withPlugin({ ...choice, model: models.pop()! }, (request) => writeScriptFiles(request, { level })),
      3,
    );
  },
});

const measurePanel = (choice: KindChoice): Measure => ({
  name: `${nameOf(choice)} of one entity among 5,000`,
  run: async () => {
    const { model } = createDocument(choice.target, 5000);
    // The entity at index 4000 is the one that is shown and edited below.
    const subject = { level: 'entity', id: model.collections![4000]!.id } as const;
    const time = async (shown: Model): Promise<number> => {
      // A window starts the process in advance, when the entity's tab is opened and after each script.
      if (getWriterKey(choice) === 'TargetScript') await sleep(500, runs.expect());
      const start = performance.now();
      await withPlugin({ ...choice, model: shown }, (request) => writeScript(request, subject));
      return performance.now() - start;
    };
    // The first script meets a model that nothing was written from yet, so it is reported apart
    // from the later ones.
    const first = await time(model);
    const later = [];
    for (let count = 0; count < 5; count += 1) {
      // Imitates an edit: the model, its list and this entity are new objects, while the other
      // 4,999 stay the same. Whatever is remembered per entity can thus be used again.
      later.push(
        await time({ ...model, collections: model.collections!.with(4000, { ...model.collections![4000]! }) }),
      );
    }
    // Index 2 of five sorted times is their median.
    return `${formatTime(first)} at first, ${formatTime(later.toSorted((left, right) => left - right)[2]!)} after an edit`;
  },
});

/** With an empty selection, the command ends directly after opening the model. */
const measureCommand = (target: TargetConfigs, words: string): Measure => ({
  name: `forweng ${words} of 5,000 entities (${target.target.name})`,
  run: async () => {
    // The folder serves as home and as working directory, so the command finds the example plugin
    // and the model in it.
    const home = mkdtempSync(join(tmpdir(), 'bench-'));
    cpSync(examplePluginFolder, join(home, '.quorvelan/plugins/plainsql'), { recursive: true });
    const document = createDocument(target, 5000);
    writeFileSync(
      join(home, 'model.json'),
      prepareModelContentForSave({ document, target, applicationVersion: '0.1.0' }),
    );
    // The words are split at spaces, so an option's value can't contain one.
    const command = [
      join(import.meta.dirname, '../../main/start.js'),
      'forweng',
      '--model',
      'model.json',
      ...words.split(' '),
    ];
    // The caller states the exit status it expects. Any other one throws with the error output, so
    // a command that failed early can't pass for a fast one.
    const time = (more: readonly string[], status: number): number => {
      const start = performance.now();
      const env = { ...process.env, HOME: home, XDG_CONFIG_HOME: home };
      const ended = spawnSync(process.execPath, [...command, ...more], { cwd: home, env, encoding: 'utf8' });
      if (ended.status !== status) throw new Error(ended.stderr);
      return performance.now() - start;
    };
    // The runs alternate, so that other load on the machine affects both.
    let opening = Infinity;
    let whole = Infinity;
    for (const run of [1, 2, 3]) {
      // An empty selection ends with status 1, a written script with 0. The lowest of three times
      // is kept, as other load can only add to it.
      opening = Math.min(opening, time(['--selectedObjects', 'nothing'], 1));
      whole = Math.min(whole, time(['--path', `out${run}`], 0));
    }
    rmSync(home, { recursive: true });
    // The ratio shows how much the writing adds: 3,000 ms against 1,200 ms for opening are "2.5
    // times the opening".
    return `${formatTime(whole)}, ${(whole / opening).toFixed(1)} times the opening`;
  },
});

const hasKind = (target: TargetConfigs, kindKey: string): boolean => listKinds(target).includes(kindKey);

/**
 * Panels are measured only for kinds that can be written for a single entity. The last two
 * commands depend on kinds that a target may lack, so they are included only if it lists them.
 */
export const measures: readonly Measure[] = [
  ...choices.map(measureFiles),
  ...choices.filter((choice) => getLevels(getKind(choice)).includes('entity')).map(measurePanel),
  measureCommand(mongoDbTarget, '--outputType jsonschema'),
  measureCommand(exampleTarget, '--format queries'),
  ...(hasKind(mongoDbTarget, 'MongoDB Script') ? [measureCommand(mongoDbTarget, '--outputType script')] : []),
  ...(hasKind(exampleTarget, 'DdlScript') ? [measureCommand(exampleTarget, '--outputType ddl')] : []),
];
