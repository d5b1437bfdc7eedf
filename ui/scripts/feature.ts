/*
 * Joins the script commands, their menu entries and a start function into one feature.
 */
import type { Feature } from '../frame/feature.ts';
import { expectPluginRuns } from './expectPluginRuns.ts';
import { scriptCommands, scriptMenus } from './scriptCommands.ts';

export const scriptsFeature: Feature = { commands: scriptCommands, menus: scriptMenus, start: expectPluginRuns };
