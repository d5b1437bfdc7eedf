/*
 * Times a tree diagram of one large entity: reading and laying it out, drawing it as SVG, and
 * turning the wheel over it in a window. The first two measures need only the model. The others
 * share one window, which the first of them opens and the later ones reuse, so each sets the zoom
 * itself before it turns the wheel.
 */
import { setTimeout } from 'node:timers/promises';
import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import { drawTreeSvg } from '../../diagrams/tree/drawTree.ts';
import { createTree } from '../../diagrams/tree/tree.ts';
import { getTreeDisplay } from '../../diagrams/tree/treeSource.ts';
import type { Field } from '../../model/field.ts';
import { emptyLayout as layout } from '../../model/layout.ts';
import { entity, field, modelOf } from '../../testing/documentModels.ts';
import { openWindowOn } from '../../testing/openWindowOn.ts';
import { spinWheel } from './hand.ts';
import { medianTime, type Measure } from './measure.ts';

/**
 * The first number counts the fields of this level and the rest are handed down, so the last
 * number yields the string fields. An id contains the whole way to its field, as in field_0_3_8,
 * which keeps ids unique across branches.
 */
const createFields = (above: string, [count = 0, ...below]: readonly number[]): readonly Field[] =>
  Array.from({ length: count }, (_, index) => {
    const id = `${above}_${index}`;
    return below.length > 0 ? field(id, 'document', { properties: createFields(id, below) }) : field(id, 'string');
  });

/** 20 + 200 + 1,800 fields. */
const model = modelOf([entity('orders', createFields('field', [20, 10, 9]))]);
const options = { general: { enableAbbreviationMode: false }, namingConvention: { displayName: 'business' } } as const;
const source = { target, model, layout, options, path: ['orders'] };

let opened: ReturnType<typeof openWindowOn> | undefined;

const openTree = async (): ReturnType<typeof openWindowOn> => {
  const window = await openWindowOn({ model, layout }, target);
  await (await window.page.waitForSelector('.tree-row[title=orders]'))?.click({ count: 2 });
  await window.page.waitForSelector('[aria-label="Tree Diagram"] [role=treeitem]');
  return window;
};

/**
 * Only returns the function to run, so that listing the measures opens no window.
 */
const turnWheel = (withControl: boolean, zoomSteps: number | 'fit') => async (): Promise<string> => {
  // The promise is stored rather than the window, so a later measure awaits the same opening
  // instead of starting another.
  const { page, person } = await (opened ??= openTree());
  // The zoom is still that of the measure before, and the steps below count from where this click
  // leaves it: 0 steps measure at 100 %, 4 steps at 40 %.
  await page.click('.zoom-level');
  if (zoomSteps === 'fit') await person.press('Control+0');
  else for (let step = 0; step < zoomSteps; step += 1) await person.press('Control+-');
  // Waits for the frame of the last key, which would otherwise be counted as the first one after a long delay.
  await setTimeout(500);
  // Spreading false adds nothing, so the number of turns is given only when zooming from a counted
  // step.
  return spinWheel(page, { withControl, ...(withControl && zoomSteps !== 'fit' && { turns: 19 }) });
};

export const measures: readonly Measure[] = [
  {
    name: 'a tree of 2,000 nodes: read and laid out',
    run: () => medianTime(() => createTree({ ...source, display: getTreeDisplay(options) })),
  },
  { name: '  as SVG', run: () => medianTime(() => drawTreeSvg(source)) },
  { name: '  move the view at 100 %', run: turnWheel(false, 0) },
  { name: '  move the view at 40 %, the smallest with texts', run: turnWheel(false, 4) },
  { name: '  zoom from 40 %', run: turnWheel(true, 4) },
  { name: '  move the view (all in sight)', run: turnWheel(false, 'fit') },
  { name: '  zoom (all in sight)', run: turnWheel(true, 'fit') },
];
