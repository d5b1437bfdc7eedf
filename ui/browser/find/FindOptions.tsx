/*
 * Builds the menu that sets what is searched, where in a name, how strictly and in which mode. The
 * groups are made from the window's state whenever the menu asks for them, so ticks and available
 * options fit the current search. Choices and switches run searchFor with only the part that
 * changes, while modes go through findRequested.
 */
import { getTargetText, type TextKey } from '../../../config/texts/getText.ts';
import { Icon } from '../../look/Icon.tsx';
import type { ShownItem, ShownMenu } from '../../frame/commands/commands.ts';
import { useWording } from '../../frame/hooks.tsx';
import { isOnlyShown } from '../../frame/readOnlyMode.ts';
import { MenuButton } from '../../frame/menus/MenuButton.tsx';
import type { WindowState } from '../../store/state.ts';
import { findRequested, type FindMode } from '../navigationPane.ts';
import { searchFor } from './findActions.ts';
import type { Search } from './search.ts';

/** What is searched and how, behind one button: most people never change it. */
export const FindOptions = () => {
  const wording = useWording();
  const label = getTargetText(wording, 'MODAL_WINDOW___OPTIONS');
  // The text key also serves as the item's id, which stays the same in every language. Options
  // that don't apply are left out of the groups, so all that remain are enabled.
  const getMenu = (state: WindowState): ShownMenu =>
    getOptions(state).map((group) =>
      group.map(({ text, ...item }) => ({
        ...item,
        id: text,
        text: getTargetText(wording, text as 'OBJECT___BROWSER'),
        isEnabled: true,
      })),
    );

  return (
    <MenuButton label={label} title={label} className="tool" getMenu={getMenu}>
      <Icon name="listFilter" />
    </MenuButton>
  );
};

interface Option extends Pick<ShownItem, 'isTicked' | 'run'> {
  readonly text: TextKey;
}

const getOptions = (state: WindowState): readonly (readonly Option[])[] => {
  const { search, findMode } = state.navigationPane;
  // For options of which one holds at a time. It is ticked when the search already has every value
  // in the change, so with category at 'all' only the first of its group is ticked.
  const choose = (text: TextKey, change: Partial<Search>): Option => ({
    text,
    isTicked: Object.entries(change).every(([key, value]) => search[key as keyof Search] === value),
    run: (dispatch) => dispatch(searchFor(change)),
  });
  const toggle = (text: TextKey, key: 'isCaseSensitive' | 'isCompleteWord' | 'isRegExp' | 'hasCode'): Option => ({
    text,
    isTicked: search[key],
    // Flips the value that the search had when the menu was built, which is also the one its tick
    // shows.
    run: (dispatch) => dispatch(searchFor({ [key]: !search[key] })),
  });
  const switchTo = (text: TextKey, mode: FindMode): Option => ({
    text,
    isTicked: findMode === mode,
    // Choosing the ticked mode again leads back to plain finding: from 'files', the files option
    // gives 'find', while the replace option gives 'replace'.
    run: (dispatch) => dispatch(findRequested(findMode === mode ? 'find' : mode)),
  });

  // The option for code appears only while replacing in properties. The switch to replacing is
  // missing where the model is only shown.
  return [
    [
      choose('FIND_AND_REPLACE___OPTION_ALL', { category: 'all' }),
      choose('FIND_AND_REPLACE___DATA_TYPES_SEARCH_CATEGORY', { category: 'dataTypes' }),
      choose('FIND_AND_REPLACE___PROPERTIES_SEARCH_CATEGORY', { category: 'properties' }),
      ...(findMode === 'replace' && search.category === 'properties'
        ? [toggle('FIND_AND_REPLACE___ALSO_CODE', 'hasCode')]
        : []),
    ],
    [
      choose('FIND_AND_REPLACE___OPTION_ANYWHERE', { position: 'anywhere' }),
      choose('FIND_AND_REPLACE___OPTION_BEGINNING', { position: 'beginning' }),
      choose('FIND_AND_REPLACE___OPTION_END', { position: 'end' }),
    ],
    [
      toggle('FIND_AND_REPLACE___CASE_SENSITIVE_TOOLTIP', 'isCaseSensitive'),
      toggle('FIND_AND_REPLACE___COMPLETE_WORD_TOOLTIP', 'isCompleteWord'),
      toggle('FIND_AND_REPLACE___BY_REGEXP_TOOLTIP', 'isRegExp'),
    ],
    [
      ...(isOnlyShown(state) ? [] : [switchTo('OBJECT___BROWSER_TAB_REPLACE', 'replace')]),
      switchTo('OBJECT___BROWSER_TAB_FIND_IN_FILES', 'files'),
    ],
  ];
};
