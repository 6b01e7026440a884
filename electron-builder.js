/** What `npx electron-builder` packs, beside the packages that package.json names as `dependencies`. */
export default {
  // The start menu's shortcut gets it, and the build tells it the application: Windows shows notices by it.
  appId: 'app.lorwen.desktop',
  directories: { output: 'release' },
  files: ['dist', '!dist/{assets,builtin-bgm,builtin-skills}', '!**/*.map'],
  // The application looks for them beside its own folder.
  extraResources: [
    { from: 'dist/assets', to: 'assets', filter: '*.png' },
    { from: 'dist/builtin-bgm', to: 'builtin-bgm' },
    { from: 'dist/builtin-skills', to: 'builtin-skills' },
  ],
  // No archive: the terminal's programs can't start from one, and the rest runs from plain files as in development.
  asar: false,
  icon: 'assets/icon.png',
  // The terminal comes prebuilt.
  npmRebuild: false,
  // The application has manifests of its own.
  publish: null,
};
