import { useEffect, useRef } from 'react';
import { getText, type TextKey } from '../../config/texts/getText.ts';
import type { Matching } from '../../compare/visual/comparison.ts';
import { useWindowDispatch, useWindowState } from '../frame/hooks.tsx';
import { Check } from '../look/Check.tsx';
import { Choice } from '../look/Choice.tsx';
import { ToolButton } from '../look/ToolButton.tsx';
import { comparedFileChanged, fileSkipped, getShownFile, propertiesPlaced } from './comparing.ts';
import { differenceFilters, type DifferenceFilter } from './differenceFilters.ts';
import { changeFilter, expandBelow } from './rowActions.ts';
import { saveDeltaModel } from './saveDeltaModel.ts';
import { changeControls, reloadModels, showFile, swapModels } from './runComparison.ts';

const say = (key: TextKey) => getText(undefined, key);

const matchings: readonly (readonly [Matching, string])[] = [
  ['id', say('MODEL_COMPARISON_VIEW__MATCHING_OPTION_ID')],
  ['businessName', say('MODEL_COMPARISON_VIEW__MATCHING_OPTION_BUSINESS_NAME')],
  ['technicalName', say('MODEL_COMPARISON_VIEW__MATCHING_OPTION_TECHNICAL_NAME')],
];
const filters = Object.entries(differenceFilters).map(
  ([filter, { text }]) => [filter as DifferenceFilter, say(text)] as const,
);

/** How the models are compared and shown, and the files where there are several. */
export const ComparisonMenu = () => {
  const dispatch = useWindowDispatch();
  const file = useWindowState(getShownFile);
  const fileCount = useWindowState(({ comparing }) => comparing.request?.files.length ?? 0);
  const hasPropertiesBeside = useWindowState(({ comparing }) => comparing.hasPropertiesBeside ?? false);
  const { comparison, controls, filter } = file ?? {};

  return (
    <aside className="comparison-menu">
      <div className="band">
        <h3>{say('MODAL_WINDOW___DISPLAY_OPTIONS')}</h3>
        <span className="push" />
        {comparison && (
          <ToolButton
            icon="chevronsUpDown"
            text={say('MODEL_COMPARISON_EXPAND_OB')}
            onPress={() => dispatch(expandBelow)}
          />
        )}
        <ToolButton
          icon="arrowLeftRight"
          text={say('TOOLTIPS___SWAP_MODELS')}
          onPress={() => void dispatch(swapModels)}
        />
        <ToolButton icon="refreshCw" text={say('COMPARING___RELOAD')} onPress={() => void dispatch(reloadModels)} />
      </div>
      {comparison && controls && filter && (
        <fieldset className="comparison-options">
          <h4>{say('MODEL_COMPARISON_MATCHING_CRITERIA')}</h4>
          <Choice
            label={say('MODEL_COMPARISON_MATCHING_CRITERIA')}
            value={controls.matching}
            choices={matchings}
            onChange={(matching) => void dispatch(changeControls({ matching }))}
          />
          <Check
            label={say('MODEL_COMPARISON_VIEW__IGNORE_EXTRA_PROPERTIES')}
            value={controls.ignoreExtraProperties}
            onChange={(ignoreExtraProperties) => void dispatch(changeControls({ ignoreExtraProperties }))}
          />
          <h4>{say('MODEL_COMPARISON_HIGHLIGHT')}</h4>
          <Choice
            label={say('MODEL_COMPARISON_HIGHLIGHT')}
            value={filter}
            choices={filters}
            onChange={(chosen) => dispatch(changeFilter(chosen))}
          />
          <Check
            label={say('MODEL_COMPARISON_PROPS_LOWER_TAB')}
            value={!hasPropertiesBeside}
            onChange={(isBelow) => dispatch(propertiesPlaced(!isBelow))}
          />
          <button
            type="button"
            className="button"
            onClick={() => dispatch(comparedFileChanged({ isText: !file?.isText }))}
          >
            {say(file?.isText ? 'COMPARING___SHOW_MODELS' : 'MODEL_COMPARISON_VIEW__VIEW_TEXT_DIFF')}
          </button>
          <button type="button" className="button" onClick={() => void dispatch(saveDeltaModel)}>
            {say('MODEL_COMPARISON_VIEW__GENERATE_DELTA')}
          </button>
        </fieldset>
      )}
      {fileCount > 1 && <FileList />}
    </aside>
  );
};

const FileList = () => {
  const dispatch = useWindowDispatch();
  const { request, fileIndex, skipped } = useWindowState(({ comparing }) => comparing);
  const files = request?.files ?? [];
  const current = useRef<HTMLLIElement>(null);
  useEffect(() => current.current?.scrollIntoView({ block: 'center' }), [fileIndex]);

  return (
    <>
      <div className="band">
        <h3>
          {request?.isReview
            ? getText(undefined, 'MODAL_WINDOW___FILES_TO_COMMIT', { index: fileIndex + 1, length: files.length })
            : say('MODAL_WINDOW___FILES')}
        </h3>
      </div>
      <ul className="scroll compared-files">
        {files.map(({ name }, index) => (
          <li key={name} ref={index === fileIndex ? current : undefined}>
            {request?.isReview && (
              <input
                type="checkbox"
                className="check"
                aria-label={name}
                checked={!skipped.has(index)}
                onChange={({ target }) => dispatch(fileSkipped({ index, isSkipped: !target.checked }))}
              />
            )}
            <button
              type="button"
              className="list-row"
              aria-current={index === fileIndex}
              title={name}
              onClick={() => void dispatch(showFile(index))}
            >
              <span className="name">{name}</span>
            </button>
          </li>
        ))}
      </ul>
    </>
  );
};
