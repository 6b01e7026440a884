/** What an installation needs, read in one piece with the first of them. */
export { loadUtilityModelConfig } from '../skill-review';
export { SkillInstaller } from './installer';
