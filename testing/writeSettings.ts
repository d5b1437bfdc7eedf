/**
 * A program that changes settings like another instance of the application, one after the other: <folder> <name>
 * <count>
 */
import { openSettings } from '../main/settings/settings.ts';

const [folder, name, count] = process.argv.slice(2);
const settings = openSettings(folder);
for (let index = 0; index < Number(count); index++) await settings.set(`${name}-${index}`, index);
