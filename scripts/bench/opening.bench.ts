/**
 * How large a diagram is shown that nobody has arranged yet. More SQL scripts to try come from a folder:
 * `SCRIPTS=~/dumps npm run bench -- opening`.
 */
import { globSync, readFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { placeNewObjects } from '../../diagrams/arrange/placeNewObjects.ts';
import { getDrawing } from '../../diagrams/drawing.ts';
import { enlarge } from '../../diagrams/geometry/rectangles.ts';
import { fitView } from '../../diagrams/view.ts';
import { erdConfig } from '../../config/defaults/diagramConstants.ts';
import { recognizeDialect } from '../../formats/sql/recognizeDialect.ts';
import { emptyLayout } from '../../model/layout.ts';
import type { Model } from '../../model/model.ts';
import { modelOfDdl } from '../../testing/exampleDdl.ts';
import { exampleTarget as target } from '../../testing/examplePlugin.ts';
import { createShopSource } from '../../testing/exampleShop.ts';
import type { Measure } from './measure.ts';

const { options } = createShopSource();

/** The room for the diagram between both side panes, in a window of 1440 × 900 and in one of 1024 × 700. */
const panes = [
  { width: 782, height: 786 },
  { width: 366, height: 586 },
];

const judgeOpening = async (model: Model): Promise<string> => {
  const document = await placeNewObjects({ document: { model, layout: emptyLayout }, target, options });
  const area = enlarge(getDrawing({ ...document, target, options, kind: 'erd' }).area, -erdConfig.padding / 2);
  const zooms = panes.map((pane) => `${Math.round(100 * fitView(area, pane).zoom)} %`);
  const count = (model.collections?.length ?? 0) + (model.views?.length ?? 0);
  return `${count} boxes at ${zooms.join(', or ')}; ${(area.width / area.height).toFixed(2)}:1`;
};

const scripts = [
  join(import.meta.dirname, '../../examples/shop.sql'),
  ...globSync(join(process.env['SCRIPTS'] ?? '/nowhere', '*.sql')).toSorted(),
];

export const measures: readonly Measure[] = scripts.map((file) => ({
  name: basename(file),
  run: async () => {
    const text = readFileSync(file, 'utf8');
    return judgeOpening(await modelOfDdl(text, recognizeDialect(text, 'postgres')));
  },
}));
