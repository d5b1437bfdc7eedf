import { expect, test } from 'vitest';
import { couchbaseTarget, dynamoDbTarget, jsonTarget, mongoDbTarget } from '../../config/builtInTargets.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { breakAllLinks } from '../../modelling/polyglot/breakLink.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { takeFrom } from '../../testing/polyglotShop.ts';
import { scriptOf } from '../../testing/scriptOf.ts';
import { removeScriptHeader } from './generationOptions.ts';
import { listKinds } from './kinds.ts';

const choices = [jsonTarget, mongoDbTarget, dynamoDbTarget, couchbaseTarget, exampleTarget].flatMap((target) =>
  listKinds(target)
    // Samples follow from ids, and a plugin's code needs a worker.
    .filter((kindKey) => !/Document|Plugin|dbt/i.test(kindKey))
    .map((kindKey) => ({ link: target.target.link, target, kindKey })),
);

test.each(choices)(
  'a derived $link model gives the $kindKey of one that has all for its own',
  async ({ target, kindKey }) => {
    const { model } = takeFrom({ target, model: getEmptyModel(target) });
    // The header tells the time.
    const write = async (written: typeof model) =>
      removeScriptHeader(await scriptOf({ target, kindKey, model: written }, { level: 'model' }));

    expect(await write(model)).toBe(await write(breakAllLinks({ target, model })));
  },
);
