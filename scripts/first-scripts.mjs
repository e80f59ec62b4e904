/** Keeps the start of every window fast: its first scripts hold only the packages named here. */

const allowed = [
  /^(react|react-dom|react-is|scheduler|rxjs|tslib|uuid|classnames|clsx)$/,
  /^overlayscrollbars(-react)?$/,
  // The control kit and what it is made of.
  /^(antd|@ant-design\/.+|@rc-component\/.+|@babel\/runtime|@emotion\/.+|stylis)$/,
  /^(compute-scroll-into-view|scroll-into-view-if-needed|throttle-debounce|is-mobile)$/,
];

/** Every window runs these, the second right after its first paint. */
const firstModules = /(index\.html|app\/window\/page\.tsx)$/;

const packageOf = id => /.*node_modules\/((?:@[^/]+\/)?[^/]+).*\.[cm]?js$/.exec(id)?.[1];

/** The packages in the first chunks, and in those that they import, which are not allowed there. */
function findHeavyPackages(chunks) {
  const first = new Set(chunks.filter(chunk => chunk.moduleIds.some(id => firstModules.test(id))));
  for (const { imports } of first) {
    for (const chunk of chunks) if (imports.includes(chunk.fileName)) first.add(chunk);
  }
  const packages = new Set([...first].flatMap(chunk => chunk.moduleIds.map(packageOf)));
  return [...packages].filter(name => name && !allowed.some(pattern => pattern.test(name)));
}

export const checkFirstScripts = () => ({
  name: 'check-first-scripts',
  applyToEnvironment: environment => environment.name === 'client',
  generateBundle(_options, bundle) {
    const heavy = findHeavyPackages(Object.values(bundle).filter(file => file.type === 'chunk'));
    if (heavy.length === 0) return;
    this.error(
      `The first scripts of every window hold ${heavy.join(', ')}. ` +
        'Load such a package with import() where it is used, or with a view of the registry.',
    );
  },
});
