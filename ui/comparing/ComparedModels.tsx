/*
 * Lays out one compared file: titles and trees, with the properties of the current row below or
 * beside them. It also keeps the merged model up to date, by starting a merge whenever the
 * comparison or the decisions change. When there are no differences, a message and a way to the
 * text view take the place of the trees.
 */
import { useEffect, useState } from 'react';
import { isEqual } from '../../common/records.ts';
import { getText } from '../../config/texts/getText.ts';
import type { Comparison } from '../../compare/visual/comparison.ts';
import { useWindowDispatch, useWindowState } from '../frame/hooks.tsx';
import { ColumnTitles } from './ColumnTitles.tsx';
import { canMerge, comparedFileChanged, getCurrentRow, type ShownFile } from './comparing.ts';
import { ComparedProperties } from './ComparedProperties.tsx';
import { mergeShown } from './mergeShown.ts';
import { ComparedTrees } from './ComparedTrees.tsx';
import type { Column } from './rowMarks.ts';

interface ComparedModelsProps {
  readonly file: ShownFile & { readonly comparison: Comparison };
}

export const ComparedModels = ({ file }: ComparedModelsProps) => {
  const dispatch = useWindowDispatch();
  const hasPropertiesBeside = useWindowState(({ comparing }) => comparing.hasPropertiesBeside ?? false);
  // Undefined until the pane is first resized. It is held here and not in the pane, so the size
  // outlasts a moment without a current row, when the pane is removed.
  const [size, setSize] = useState<number>();
  const { comparison, decisions, sides } = file;
  // A new decision aborts the merge still running for the old ones before the next starts, and so
  // does leaving the view. Failures of the merge are swallowed here, so an abort leaves no
  // unhandled rejection.
  useEffect(() => {
    const merging = new AbortController();
    void dispatch(mergeShown(merging.signal)).catch(() => {});
    return () => merging.abort();
  }, [dispatch, comparison, decisions]);
  const columns: readonly Column[] = useWindowState(canMerge) ? ['left', 'merged', 'right'] : ['left', 'right'];
  const shown = useWindowState(getCurrentRow);
  // This return has to stay below the hooks, since React needs them called in the same order on
  // each render. Models without differences may still differ in layout, and the message tells
  // these two cases apart.
  if (comparison.differences.length === 0) {
    return (
      <div className="comparison-main">
        <ColumnTitles columns={['left', 'right']} {...sides} />
        <div className="placeholder">
          <p>
            {getText(
              isEqual(comparison.left.layout, comparison.right.layout)
                ? 'MODAL_WINDOW___COMPARE_WARNING_IDENTICAL_MODELS'
                : 'MODEL_COMPARISON_VIEW__METADATA_CONFLICT',
            )}
          </p>
          <button type="button" className="button" onClick={() => dispatch(comparedFileChanged({ isText: true }))}>
            {getText('MODEL_COMPARISON_VIEW__VIEW_TEXT_DIFF')}
          </button>
        </div>
      </div>
    );
  }
  return (
    <div className="comparison-main" data-beside={hasPropertiesBeside || undefined}>
      <div className="comparison-main">
        <ColumnTitles columns={columns} {...sides} />
        <ComparedTrees file={file} columns={columns} />
      </div>
      {shown && (
        <ComparedProperties
          file={file}
          shown={shown}
          columns={columns}
          size={size}
          isBeside={hasPropertiesBeside}
          onResize={setSize}
        />
      )}
    </div>
  );
};
