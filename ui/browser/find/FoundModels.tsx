/*
 * Lists the models and matches found in files as a tree, from which a model can be opened in a new
 * instance. The chosen row, the collapsed keys and the place of the menu are local state, handed
 * to the tree and changed through its callbacks. The menu acts on the chosen row and works out the
 * rows below it from their order and size.
 */
import { useMemo, useState } from 'react';
import { getTargetText, type TextKey } from '../../../config/texts/getText.ts';
import type { Point } from '../../../model/layout.ts';
import type { ShownItem } from '../../frame/commands/commands.ts';
import { useWindowDispatch, useWording } from '../../frame/hooks.tsx';
import { Menu } from '../../frame/menus/Menu.tsx';
import { useDismissal } from '../../frame/menus/useDismissal.tsx';
import { openInNewInstanceByPath } from '../../lifecycle/opening/openInNewInstance.ts';
import { ListedTree } from '../listed/ListedTree.tsx';
import { createSearchExpression } from './searchExpression.ts';
import type { FoundInFiles, FoundRow } from './searchFile.ts';

/** Stands in place of the open model's tree while files are searched. */
export const FoundModels = ({ search, rows }: FoundInFiles) => {
  const dispatch = useWindowDispatch();
  const wording = useWording();
  const [chosen, setChosen] = useState<FoundRow>();
  const [collapsed, setCollapsed] = useState<readonly string[]>([]);
  const [menuPlace, setMenuPlace] = useState<Point>();
  // Only a search in all categories passes an expression to the tree. It is rebuilt when the
  // search changes, not on each render.
  const expression = useMemo(() => (search.category === 'all' ? createSearchExpression(search) : undefined), [search]);
  const label = getTargetText(wording, 'OBJECT___BROWSER_TAB_FIND_IN_FILES');
  const closeMenu = () => setMenuPlace(undefined);
  useDismissal(menuPlace !== undefined, closeMenu);
  // Stands after all hooks, since React needs the same hooks in the same order on every render.
  if (rows.length === 0)
    return <p className="placeholder">{getTargetText(wording, 'OBJECT___BROWSER_MODELS_NOT_FOUND')}</p>;

  const open = ({ filePath }: FoundRow) => void dispatch(openInNewInstanceByPath(filePath));
  const getMenu = (row: FoundRow) => {
    // Finds the row by identity, so it has to be an object from the present rows.
    const start = rows.indexOf(row);
    // The row and everything below it, as far as there is something to collapse. A row at index 2
    // with size 3 covers rows 2 to 5, and those of size 0 are skipped.
    const below = new Set(rows.slice(start, start + row.size + 1).flatMap(({ key, size }) => (size > 0 ? key : [])));
    // What is collapsed elsewhere stays so in both commands. As these keys exclude the ones below,
    // collapsing can add those without duplicates.
    const others = collapsed.filter((key) => !below.has(key));
    const item = (id: TextKey, run: () => void): ShownItem => ({
      id,
      text: getTargetText(wording, id),
      isEnabled: true,
      run,
    });
    return [
      [item('TOOLTIPS___OPEN_MODEL_IN_NEW_INSTANCE', () => open(row))],
      [
        item('TOOLBAR___EXPAND_ALL', () => setCollapsed(others)),
        item('TOOLBAR___COLLAPSE_ALL', () => setCollapsed([...others, ...below])),
      ],
    ];
  };

  // The menu needs both a place and a chosen row. Its anchor has no size, so that it opens at the
  // point itself, and it is closed before its command runs.
  return (
    <>
      <ListedTree
        {...{ label, rows, chosen, collapsed, expression }}
        onChoose={setChosen}
        onCollapsed={setCollapsed}
        onOpen={open}
        onMenu={setMenuPlace}
      />
      {menuPlace && chosen && (
        <Menu
          label={label}
          groups={getMenu(chosen)}
          anchor={{ ...menuPlace, width: 0, height: 0 }}
          onRun={({ run }) => {
            closeMenu();
            if (run) dispatch(run);
          }}
          onClose={closeMenu}
        />
      )}
    </>
  );
};
