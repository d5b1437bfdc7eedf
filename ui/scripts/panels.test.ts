/*
 * Checks how the DDL dialect of the target decides whether the DDL page has anything to show.
 */
import { expect, test } from 'vitest';
import { createShopStore } from '../../testing/exampleShop.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { targetsChanged } from '../store/targets.ts';
import { listPanelKinds } from './panels.ts';

test('the page for DDL is there where the target’s own scripts lack that dialect', () => {
  const { dispatch, getState } = createShopStore();
  const listKindsWith = (ddlType: string) => {
    const { forwardEngineeringConfig } = exampleTarget;
    const target = { ...exampleTarget, forwardEngineeringConfig: { ...forwardEngineeringConfig, ddlType } };
    // Replaces the target in the store before both pages are read, so each call sees only its own
    // dialect.
    dispatch(targetsChanged(new Map([['MONGODB', target]])));
    return [listPanelKinds(getState(), 'forward_engineering'), listPanelKinds(getState(), 'ddl')];
  };
  // With 'mssql' the target's own script already covers the DDL page, which therefore stays empty.
  expect(listKindsWith('mssql')).toEqual([['TargetScript'], []]);
  expect(listKindsWith('oracle')).toEqual([['TargetScript'], ['DdlScript']]);
});
