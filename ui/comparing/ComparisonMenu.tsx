/*
 * Builds the panel that steers a comparison: buttons to expand, swap and reload, the options for
 * matching and highlighting, the delta script and the list of files. Each part reads what it needs
 * from the window's state and answers a press by dispatching, so no choice is kept in the
 * components themselves. A request with definitionIds counts as an update, which takes away
 * swapping, reloading, the matching options, the text view and the delta. The rest depends on the
 * shown file: without a comparison there are no options, and without differences or as text there
 * is nothing to expand or highlight.
 */
import { getText } from '../../config/texts/getText.ts';
import type { Matching } from '../../compare/visual/comparison.ts';
import { useWindowDispatch, useWindowState } from '../frame/hooks.tsx';
import { Check } from '../look/Check.tsx';
import { Choice } from '../look/Choice.tsx';
import { ToolButton } from '../look/ToolButton.tsx';
import { comparedFileChanged, getShownFile, propertiesPlaced, type ShownFile } from './comparing.ts';
import { otherSide } from './decide.ts';
import { differenceFilters, type DifferenceFilter, polyglotFilters } from './differenceFilters.ts';
import { FileList } from './FileList.tsx';
import { changeFilter, expandBelow } from './rowActions.ts';
import { changeControls, reloadModels, swapModels } from './runComparison.ts';
import { getOldSide, saveDeltaModel, turnDelta } from './saveDeltaModel.ts';

/** How the models are compared and shown, and the files where there are several. */
export const ComparisonMenu = () => {
  const dispatch = useWindowDispatch();
  const file = useWindowState(getShownFile);
  // A missing request counts as no files. The list appears from two files up, since with one there
  // is nothing to go to.
  const hasSeveralFiles = useWindowState(({ comparing }) => (comparing.request?.files.length ?? 0) > 1);
  // Only undefined is ruled out, so even an empty definitionIds makes the request an update.
  const isUpdate = useWindowState(({ comparing }) => comparing.request?.definitionIds !== undefined);

  // Without a file or a comparison this is undefined, and React draws nothing for undefined or
  // false. The `> 0` has to stay: a bare length of 0 would be printed as a digit.
  const showsTrees = file?.comparison && file.comparison.differences.length > 0 && !file.isText;

  return (
    <aside className="comparison-menu">
      <div className="band">
        <h3>{getText('MODAL_WINDOW___DISPLAY_OPTIONS')}</h3>
        <span className="push" />
        {showsTrees && (
          <ToolButton
            icon="chevronsUpDown"
            text={getText('MODEL_COMPARISON_EXPAND_OB')}
            onPress={() => dispatch(expandBelow)}
          />
        )}
        {!isUpdate && (
          <>
            <ToolButton
              icon="arrowLeftRight"
              text={getText('TOOLTIPS___SWAP_MODELS')}
              onPress={() => void dispatch(swapModels)}
            />
            <ToolButton
              icon="refreshCw"
              text={getText('COMPARING___RELOAD')}
              onPress={() => void dispatch(reloadModels)}
            />
          </>
        )}
      </div>
      {file?.comparison && (
        <div className="comparison-options">
          {!isUpdate && !file.isText && <ComparingOptions file={file} />}
          {showsTrees && <ShowingOptions file={file} />}
          {!isUpdate && (
            <>
              <button
                type="button"
                className="button"
                onClick={() => dispatch(comparedFileChanged({ isText: !file.isText }))}
              >
                {getText(file.isText ? 'COMPARING___SHOW_MODELS' : 'MODEL_COMPARISON_VIEW__VIEW_TEXT_DIFF')}
              </button>
              <DeltaButton file={file} />
            </>
          )}
        </div>
      )}
      {hasSeveralFiles && <FileList />}
    </aside>
  );
};

/** Its script brings a database from the one version to the other, so it says which is which. */
const DeltaButton = ({ file }: { readonly file: ShownFile }) => {
  const dispatch = useWindowDispatch();
  // The script starts from the old side. If that is 'left', the direction names the title of the
  // left side as old and that of the right side as new. It is read from the file at each render,
  // so the text can't drift from the state.
  const oldSide = getOldSide(file);
  const direction = getText('COMPARING___DELTA_DIRECTION', {
    old: file.sides[oldSide].title,
    new: file.sides[otherSide[oldSide]].title,
  });
  return (
    <>
      <button
        type="button"
        className="button delta-button"
        title={direction}
        onClick={() => void dispatch(saveDeltaModel)}
      >
        {getText('MODEL_COMPARISON_VIEW__GENERATE_DELTA')}
        <small>{direction}</small>
      </button>
      <p className="secondary">{getText('COMPARING___DELTA_NOTE')}</p>
      <button type="button" className="button" onClick={() => dispatch(turnDelta)}>
        {getText('COMPARING___DELTA_TURN')}
      </button>
    </>
  );
};

/**
 * The texts are fetched once, when the module is loaded, and what getText gives at that moment
 * stays. The same holds for the three lists of filters further down.
 */
const matchings: readonly (readonly [Matching, string])[] = [
  ['id', getText('MODEL_COMPARISON_VIEW__MATCHING_OPTION_ID')],
  ['businessName', getText('MODEL_COMPARISON_VIEW__MATCHING_OPTION_BUSINESS_NAME')],
  ['technicalName', getText('MODEL_COMPARISON_VIEW__MATCHING_OPTION_TECHNICAL_NAME')],
];

/** Whatever changes here compares the models anew. */
const ComparingOptions = ({ file: { controls } }: { readonly file: ShownFile }) => {
  // Each handler passes only the control that has changed, so changeControls has to leave the
  // other one as it is.
  const dispatch = useWindowDispatch();
  return (
    <>
      <h4>{getText('MODEL_COMPARISON_MATCHING_CRITERIA')}</h4>
      <Choice
        label={getText('MODEL_COMPARISON_MATCHING_CRITERIA')}
        value={controls.matching}
        choices={matchings}
        onChange={(matching) => void dispatch(changeControls({ matching }))}
      />
      <Check
        label={getText('MODEL_COMPARISON_VIEW__IGNORE_EXTRA_PROPERTIES')}
        value={controls.ignoreExtraProperties}
        onChange={(ignoreExtraProperties) => void dispatch(changeControls({ ignoreExtraProperties }))}
      />
      <p className="secondary">{getText('COMPARING___NEGLIGIBLE')}</p>
    </>
  );
};

/**
 * Object.entries types its keys as plain strings, hence the cast back to DifferenceFilter. The
 * choices appear in the order in which differenceFilters lists its keys.
 */
const filters = Object.entries(differenceFilters).map(
  ([filter, { text }]) => [filter as DifferenceFilter, getText(text)] as const,
);
/**
 * These are pairs already, so their own order is kept. `as const` makes each result a tuple of
 * filter and text instead of an array of either.
 */
const filtersOfPolyglotUpdate = polyglotFilters.map(([filter, text]) => [filter, getText(text)] as const);
/** Nobody else has changed the model, so nothing is in conflict. */
const filtersOfUpdate = filters.flatMap(([filter, text]) =>
  filter === 'conflicts'
    ? []
    : [[filter, filter === 'differences' ? getText('MODEL_COMPARISON_VIEW__SHOW_IMPACTED') : text] as const],
);

const ShowingOptions = ({ file }: { readonly file: ShownFile }) => {
  const dispatch = useWindowDispatch();
  // The polyglot update is tested first, so a request that also has definitionIds still gets the
  // polyglot filters. The selector picks one of three lists made at load time and so returns the
  // same reference for the same request; a list built in here would be a new one at each call.
  const choices = useWindowState(({ comparing: { request } }) =>
    request?.isPolyglotUpdate ? filtersOfPolyglotUpdate : request?.definitionIds ? filtersOfUpdate : filters,
  );
  // The state says "beside" while the box says "below", so the value is turned round both when
  // shown and when sent: ticking the box dispatches propertiesPlaced(false). As long as nothing is
  // set, the properties count as below and the box is ticked.
  const hasPropertiesBeside = useWindowState(({ comparing }) => comparing.hasPropertiesBeside ?? false);
  // Only the left model is asked. Boolean() also turns the length 0 of an empty list into false,
  // which React would otherwise print.
  const isDerived = Boolean(file.comparison?.left.model.vodaravoModelPaths?.length);
  return (
    <>
      <h4>{getText('MODEL_COMPARISON_HIGHLIGHT')}</h4>
      <Choice
        label={getText('MODEL_COMPARISON_HIGHLIGHT')}
        value={file.filter}
        choices={choices}
        onChange={(chosen) => dispatch(changeFilter(chosen))}
      />
      {isDerived && (
        <Check
          label={getText('MODEL_COMPARISON_VIEW__HIGHLIGHT_DEVIATIONS_IN_TARGET')}
          value={file.showsDeviations}
          onChange={(showsDeviations) => dispatch(comparedFileChanged({ showsDeviations }))}
        />
      )}
      <Check
        label={getText('MODEL_COMPARISON_PROPS_LOWER_TAB')}
        value={!hasPropertiesBeside}
        onChange={(isBelow) => dispatch(propertiesPlaced(!isBelow))}
      />
    </>
  );
};
