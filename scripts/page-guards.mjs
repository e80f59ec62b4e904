import { readFile } from 'node:fs/promises';
import { isBuiltin } from 'node:module';
import { parseSync } from 'vite';

const prefix = '\0guard:';

/** Packages that need Node. */
const workerPackages = ['@napi-rs/canvas', 'fontkit', 'write-file-atomic', 'ws'];

/**
 * Services load in every window, but the worker alone runs them. In the pages each module that only
 * the worker has is replaced by one with the same names, which fail on use.
 *
 * @returns {import('vite').Plugin}
 */
export function pageGuards() {
  return {
    name: 'page-guards',
    enforce: 'pre',
    applyToEnvironment: environment => environment.name === 'client',

    async resolveId(source, importer, options) {
      if (isBuiltin(source) || workerPackages.includes(source)) return prefix + source;
      if (source !== 'velmora') return null;
      const binding = await this.resolve(source, importer, { ...options, skipSelf: true });
      return binding && prefix + binding.id;
    },

    async load(id) {
      if (!id.startsWith(prefix)) return null;
      const module = id.slice(prefix.length);
      if (module.startsWith('/')) {
        const message = `'Attempted to access OBS property ' + String(property) + ' outside of the worker process. OBS can only be accessed from the worker process.'`;
        return guardModule(await exportedNames(this, module), message);
      }
      const names = Object.keys(await import(module));
      return guardModule(
        names,
        `name + ' of ${module} was used in a window. Only the worker has it.'`,
      );
    },
  };
}

/** What a TypeScript module exports at run time, without loading it. */
async function exportedNames(context, file) {
  context.addWatchFile(file);
  const { module } = parseSync(file, await readFile(file, 'utf8'));
  const names = [];
  for (const { exportName, importName, isType, moduleRequest } of module.staticExports.flatMap(
    statement => statement.entries,
  )) {
    if (isType) continue;
    if (exportName.name) names.push(exportName.name);
    if (importName.kind === 'AllButDefault' && moduleRequest) {
      const source = await context.resolve(moduleRequest.value, file);
      if (source) names.push(...(await exportedNames(context, source.id)));
    }
  }
  return names;
}

/** A name can be any text, such as the "module.exports" that newer Nodes give each CommonJS module. */
function guardModule(exported, message) {
  const guards = exported
    .filter(name => name !== 'default')
    .map((name, index) => ({ variable: `$${index}`, name: JSON.stringify(name) }));
  return `
    function guard(name, members = {}) {
      const fail = (_, property) => { throw new Error(${message}); };
      const get = (_, property) => members[property] ?? fail(_, property);
      return new Proxy(class {}, { apply: fail, construct: fail, get, set: fail });
    }
    ${guards.map(({ variable, name }) => `const ${variable} = /* @__PURE__ */ guard(${name});`).join('\n')}
    export { ${guards.map(({ variable, name }) => `${variable} as ${name}`).join(', ')} };
    export default /* @__PURE__ */ guard('default', { ${guards.map(({ variable, name }) => `${name}: ${variable}`).join(', ')} });`;
}
