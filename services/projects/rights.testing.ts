/*
 * Describes for a rights check how to ask each project route and who may do so. Every entry builds
 * its request from things handed in, such as a project's id or a key, and flags tell routes that
 * view from those that edit.
 */
import type { AreaRights, Ask } from "../rights.testing";

const ofProject: Ask = ({ project }) => ({ query: { id: project } });
/**
 * Builds on version 1, so the project must already have been saved once.
 */
const save: Ask = ({ project }) => ({
  query: { id: project, baseVersion: "1", sha256: "b", format: "3", name: "Film" },
  bytes: "second",
});

/**
 * `strangerGets` stands at the two routes that can also make a project: for a stranger the id is
 * taken, yet the answer is the same 404 as for none.
 */
export const rights: AreaRights = {
  routes: {
    "POST /__sign": { ask: ({ key }) => ({ json: { keys: [key] } }) },
    "POST /v1/studio/save": { ask: save, strangerGets: 404, isEdit: true },
    "GET /v1/studio/projects": { ask: () => ({}) },
    "GET /v1/studio/project": { ask: ofProject, isView: true },
    "POST /v1/studio/project": {
      ask: ({ project }) => ({ json: { id: project, name: "A" } }),
      strangerGets: 404,
      isEdit: true,
    },
    "POST /v1/studio/rename": { ask: ({ project }) => ({ json: { id: project, name: "B" } }), isEdit: true },
    "POST /v1/studio/finish-import": { ask: ({ project }) => ({ json: { id: project } }), isEdit: true },
    "POST /v1/studio/delete": { ask: ({ project }) => ({ json: { id: project } }), isEdit: true },
    "GET /v1/studio/version": {
      ask: ({ project }) => ({ query: { id: project, version: "1" } }),
      isView: true,
    },
    "GET /v1/studio/versions": { ask: ofProject, isView: true },
    "POST /v1/studio/base": {
      ask: ({ project }) => ({ json: { id: project, device: "a", version: 1 } }),
      isView: true,
    },
    "POST /v1/studio/keep-version": {
      ask: ({ project }) => ({ json: { id: project, version: 1 } }),
      isEdit: true,
    },
    "GET /v1/studio/thumb": { ask: ofProject, isView: true },
    "PUT /v1/studio/thumb": { ask: (things) => ({ ...ofProject(things), bytes: "picture" }), isEdit: true },
    "POST /v1/studio/edit-lock": { ask: ({ project }) => ({ json: { id: project, action: "acquire" } }) },
  },
};
