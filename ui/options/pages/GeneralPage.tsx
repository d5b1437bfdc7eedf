/*
 * Lays out the general options and, between them, buttons that act at once. The options go through
 * the draft: a control gets value and onChange for one key and its edits stay in the dialog's
 * draft. The buttons instead dispatch actions on the window, such as clearing the recent files or
 * validating the open model, and don't wait for the draft to be saved. Window state is read just
 * to disable buttons that would have nothing to work on.
 */
import { gitProviderIds } from '../../../common/git/providers.ts';
import { latestRelease } from '../../../config/texts/addresses.ts';
import { getText } from '../../../config/texts/getText.ts';
import { titleOfProvider } from '../../../config/texts/providerWording.ts';
import { isMac } from '../../frame/isMac.tsx';
import { FontStyleInput } from '../../frame/FontStyleInput.tsx';
import { isModelOpen } from '../../frame/activity.ts';
import { useWindowDispatch, useWindowState } from '../../frame/hooks.tsx';
import { modelNameKeywords } from '../../lifecycle/newModel/modelName.ts';
import { clearRecentFiles } from '../../lifecycle/recent/recentFiles.ts';
import { Check } from '../../look/Check.tsx';
import { clearBuiltTargets } from '../../plugins/clearBuiltTargets.ts';
import { validateOpenModel } from '../../validation/validateNow.ts';
import { bucketPasswordKey, loadBucketPassword } from '../../editing/containers/bucketPassword.ts';
import {
  Button,
  Count,
  partsOf,
  readBetween,
  Row,
  Section,
  Select,
  Text,
  wordsOf,
  type PageProps,
} from '../controls.tsx';
import { backUpUserData, restoreUserData } from '../userData.ts';
import { SecretRow } from './SecretRow.tsx';

/**
 * The keys are the values of the draft's appearance, which lies at the top level of the draft and
 * not under general like most options of this page.
 */
const appearances = {
  system: wordsOf('OPTIONS___APPEARANCE_SYSTEM'),
  light: wordsOf('OPTIONS___APPEARANCE_LIGHT'),
  dark: wordsOf('OPTIONS___APPEARANCE_DARK'),
};
/**
 * The two local sources come first and the git providers follow in the order of gitProviderIds,
 * since object spread keeps insertion order for such string keys. A provider added to that list
 * appears in the select without a change here; its id becomes the value of openingSource.
 */
const openingSources = {
  fileExplorer: wordsOf('MODAL_SOURCE_MANAGER__OPTION_THIS_COMPUTER_EXPLORER'),
  thisComputer: wordsOf('MODAL_SOURCE_MANAGER__OPTION_THIS_COMPUTER_DRAG_DROP'),
  ...Object.fromEntries(gitProviderIds.map((id) => [id, titleOfProvider(id)])),
};
/**
 * Shared by the selects for a plain drag and for one with the modifier key. Each writes its own
 * option, fkBehaviorDnd or fkBehaviorCtrlDnd, so the two may hold the same direction or different
 * ones.
 */
const directions = {
  parentToChild: wordsOf('MODAL_WINDOW___OPTIONS_GENERAL_FK_BEHAVIOR_PARENT_TO_CHILD'),
  childToParent: wordsOf('MODAL_WINDOW___OPTIONS_GENERAL_FK_BEHAVIOR_CHILD_TO_PARENT'),
};

/**
 * Some controls don't follow the plain pattern. The check for updates appears only if
 * latestRelease is set. The bucket password gets a key and a callback in place of a part of the
 * draft. A backup is given draft.value, so it is made from the options as the dialog shows them,
 * including edits not yet saved. A restore calls onClose only when its action yields a truthy
 * result; otherwise the dialog stays open with its draft.
 */
export const GeneralPage = ({ draft, onClose }: PageProps) => {
  const dispatch = useWindowDispatch();
  const hasModel = useWindowState(isModelOpen);
  // Reduced to a boolean, since the button needs to know only whether the list is empty: three
  // entries and one entry both give true, none gives false and disables it.
  const hasRecent = useWindowState(({ recent }) => recent.recentFiles.length > 0);
  // Two steps of narrowing, first from the draft to its general part and then, at each call of
  // general, to one key of it.
  const general = partsOf(partsOf(draft)('general'));
  // The hint is the translated text, a space and the keywords joined with commas, so [a, b] ends
  // it with "a, b". Taking them from modelNameKeywords keeps the hint in step with that list.
  const keywords = `${getText('MODAL_WINDOW___OPTIONS_MODEL_NAME_FORMAT_TOOLTIP')} ${modelNameKeywords.join(', ')}`;

  return (
    <>
      <Section>
        <Select
          label={wordsOf('MODAL_WINDOW___OPTIONS_COLOR_THEME')}
          choices={appearances}
          {...partsOf(draft)('appearance')}
        />
        <Row
          label={wordsOf('MODAL_WINDOW___OPTIONS_GENERAL_FONT_STYLE')}
          hint={wordsOf('OPTIONS___FONT_STYLE_HINT')}
          input={(id) => <FontStyleInput inputId={id} {...general('fontStyle')} />}
        />
        <Row
          label={wordsOf('MODAL_WINDOW___RECENTLY_OPENED_MODELS')}
          input={() => (
            <Button text="MODAL_WINDOW___CLEAR" isDisabled={!hasRecent} onPress={() => dispatch(clearRecentFiles)} />
          )}
        />
        {latestRelease && <Check label={wordsOf('MODAL_WINDOW___CHECK_FOR_UPDATES')} {...general('checkForUpdates')} />}
        <Check label={wordsOf('MODAL_WINDOW___CHECK_FOR_PLUGIN_UPDATES')} {...general('checkForPluginUpdates')} />
        <Check label={wordsOf('MODAL_WINDOW___OPTIONS_ENABLE_CACHE')} {...general('cachesPlugins')} />
        <div className="values">
          <Button text="MODAL_WINDOW___OPTIONS_CLEAR_CACHE" onPress={() => dispatch(clearBuiltTargets)} />
        </div>
      </Section>
      <Section heading="MODAL_WINDOW___PATH_MODELS">
        <Select
          label={wordsOf('MODAL_WINDOW___FILE_OPEN_DEFAULT_SOURCE')}
          choices={openingSources}
          {...general('openingSource')}
        />
        <Text
          label={wordsOf('MODAL_WINDOW___OPTIONS_MODEL_NAME_FORMAT')}
          hint={keywords}
          {...general('modelNameFormat')}
        />
        <Check label={wordsOf('MODAL_WINDOW___AUTO_SAVE')} {...general('autoSave')} />
        <Check
          label={wordsOf('MODAL_WINDOW___OPTIONS_SAVE_MODEL_WITH_QUORVELAN_EXTENSION')}
          {...general('enableQuorvelanExtensionSuffix')}
        />
        <Check label={wordsOf('MODAL_WINDOW___OPTIONS_GENERAL_IS_LINEAGE_ENABLED')} {...general('isLineageEnabled')} />
        <Check
          label={wordsOf('MODAL_WINDOW___OPTIONS_REVALIDATE_MODEL_WHEN_OPENING')}
          {...general('revalidateWhenOpening')}
        />
        <div className="values">
          <Button
            text="MODAL_WINDOW___OPTIONS_REVALIDATE_CURRENT_MODEL"
            isDisabled={!hasModel}
            onPress={() => dispatch(validateOpenModel)}
          />
        </div>
      </Section>
      <Section heading="OPTIONS___EDITING">
        <Count
          label={wordsOf('MODAL_WINDOW___ADD_DEFAULT_ENTITY')}
          read={readBetween(0, 100)}
          {...general('defaultEntityCountWhenCreateContainer')}
        />
        <Count
          label={wordsOf('MODAL_WINDOW___ADD_DEFAULT_ATTRIBUTE')}
          read={readBetween(0, 100)}
          {...general('defaultAttributeCountWhenCreateEntity')}
        />
        <Select
          label={wordsOf('MODAL_WINDOW___OPTIONS_GENERAL_FK_BEHAVIOR_DND')}
          choices={directions}
          {...general('fkBehaviorDnd')}
        />
        <Select
          label={wordsOf('MODAL_WINDOW___OPTIONS_GENERAL_FK_BEHAVIOR_CTRL_DND').replace('ctrl', isMac ? '⌘' : 'ctrl')}
          choices={directions}
          {...general('fkBehaviorCtrlDnd')}
        />
        <Check label={wordsOf('MODAL_WINDOW___SHOW_MODE_ABBREVIATION')} {...general('enableAbbreviationMode')} />
        <SecretRow
          label={wordsOf('OPTIONS___BUCKET_PASSWORD')}
          hint={wordsOf('OPTIONS___BUCKET_PASSWORD_HINT')}
          secretKey={bucketPasswordKey}
          afterChange={loadBucketPassword}
        />
      </Section>
      <Section heading="MODAL_WINDOW___OPTIONS_BACKUP_TITLE">
        <p>{wordsOf('MODAL_WINDOW___OPTIONS_BACKUP_CONTENT')}</p>
        <div className="values">
          <Button text="MODAL_WINDOW___OPTIONS_GENERAL_BACKUP" onPress={() => dispatch(backUpUserData(draft.value))} />
          <Button
            text="MODAL_WINDOW___OPTIONS_GENERAL_RESTORE"
            onPress={async () => (await dispatch(restoreUserData)) && onClose()}
          />
        </div>
      </Section>
    </>
  );
};
