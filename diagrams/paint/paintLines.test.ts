/*
 * Checks the stroke colours that paintLines writes for one line of the example shop, with or
 * without a fault and with or without its table selected. A helper paints the line into an SVG for
 * each case and returns the distinct colours.
 */
import { expect, test } from 'vitest';
import { createShopSource } from '../../testing/exampleShop.ts';
import { getDiagramContent } from '../scene/diagramContent.ts';
import { getHighlights, noSelection } from '../scene/highlights.ts';
import { createScene } from '../scene/scene.ts';
import { paintLines } from './paintLines.ts';
import { themes } from './theme.ts';
import { writeSvg } from './writeSvg.ts';

test('a line that is no key is marked, also while its table is selected', () => {
  const scene = createScene(getDiagramContent(createShopSource(), undefined));
  const [line] = scene.lines;
  const getColors = (fault: string | undefined, itemIds: readonly string[]) => {
    const lines = [{ ...line!, ...(fault && { fault }) }];
    const highlights = getHighlights(scene, { ...noSelection, itemIds });
    const svg = writeSvg(
      {
        area: scene.boxes[0]!,
        paint: (sheet) =>
          paintLines({ ...sheet, highlights, lineNames: undefined }, { lines, showsMarks: false, findName: undefined }),
      },
      { theme: themes.light },
    );
    return [...new Set(Array.from(svg.matchAll(/stroke="([^"]+)"/g), ([, color]) => color))];
  };

  const { error, accent } = themes.light;
  expect(getColors('an end is missing', [])).toEqual([error]);
  expect(getColors('an end is missing', [line!.start.id])).toEqual([error]);
  // Without a fault the same selection does give the accent colour, which shows that it reaches
  // the line and that the fault takes precedence in the case above.
  expect(getColors(undefined, [line!.start.id])).toEqual([accent]);
});
