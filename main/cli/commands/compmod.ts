/*
 * Declares the command that compares two models: its options, and a `run` that hands everything to
 * `compareModels`. No comparing happens here, and the options that limit or override one another
 * are only described, not checked.
 */
import { defineCommand } from '../defineCommand.ts';

/**
 * `as const` keeps the literal kinds and choices, which the type below is made from. Both models
 * are of kind text because a value may also name a commit: in "main:models/shop.json", the part
 * before the colon isn't a folder.
 */
const options = {
  model1: {
    kind: 'text',
    isRequired: true,
    description: 'The old model: a file, or "main:models/shop.json" for the file as a commit has it.',
  },
  model2: { kind: 'text', isRequired: true, description: 'The new model, named in the same way.' },
  deltaModel: {
    kind: 'path',
    description: 'The file into which the differences go, as a model that gives the alter script.',
  },
  targetModel: { kind: 'path', description: 'The file into which the merged model goes.' },
  ignoreGUIDs: { kind: 'flag', description: 'Objects of both models are matched by their names, not by their ids.' },
  matchingType: {
    kind: 'text',
    choices: ['id', 'businessName', 'technicalName'],
    description:
      'What objects of both models are matched by. Takes precedence over --ignoreGUIDs. Without either, ids, and names for what shares no id.',
  },
  ignoreExtraProperties: { kind: 'flag', description: 'Changes that say nothing about the data are ignored.' },
  ignoreOrder: { kind: 'flag', description: 'A different order is no difference.' },
  mergeDeletesAsDeactivated: {
    kind: 'flag',
    description: 'In the merged model, what the new one lacks stays, deactivated.',
  },
  forceResolution: {
    kind: 'text',
    choices: ['merge', 'ignore'],
    description:
      'Merges as the comparison window does. With merge, all that either model has, and every change; with ignore, only what both have, as in the old one.',
  },
} as const;

/**
 * Derived from the object, so a changed option or choice changes this type with it.
 */
export type CompmodOptions = typeof options;

export const command = defineCommand({
  description: 'Compares two models, and writes what has changed as a delta model and as a merged one.',
  options,
  // Loaded only here, so that the help answers at once.
  run: async (run) => (await import('../compareModels.ts')).compareModels(run),
});
