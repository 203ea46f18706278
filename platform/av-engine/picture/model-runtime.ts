import { loadAndCompile, loadLiteRt, type CompiledModel } from '@litertjs/core';
import type { ModelFiles } from './messages';

let runtime: Promise<void> | undefined;

async function loadRuntime({ loader, runtime: address }: ModelFiles): Promise<void> {
  // The library loads its runtime with `importScripts`, which module workers lack.
  const script = `${await (await fetch(loader)).text()}\nexport default ModuleFactory;`;
  const module = URL.createObjectURL(new Blob([script], { type: 'text/javascript' }));
  const { default: ModuleFactory } = await import(/* @vite-ignore */ module);
  URL.revokeObjectURL(module);
  Object.assign(self, {
    importScripts: () => Object.assign(self, { ModuleFactory }),
    Module: { locateFile: () => address, printErr: console.debug },
  });
  await loadLiteRt('litert_wasm_internal.js');
}

/** The model once it is loaded; throws when it can't be. */
export type AwaitedModel = () => CompiledModel | undefined;

/** Starts to load a model for the pictures of this worker; all share one runtime. */
export function awaitModel(files: ModelFiles, model: string): AwaitedModel {
  let loaded: CompiledModel | undefined;
  let failure: unknown;
  loadModel(files, model).then(
    (found) => (loaded = found),
    (error) => (failure = error ?? new Error('The model could not be loaded')),
  );
  return () => {
    if (failure) throw failure;
    return loaded;
  };
}

async function loadModel(files: ModelFiles, model: string): Promise<CompiledModel> {
  runtime ??= loadRuntime(files);
  await runtime;
  return loadAndCompile(model, { accelerator: 'wasm' });
}
