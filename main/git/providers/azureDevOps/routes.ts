/*
 * Describes the REST routes of Azure DevOps as types, so that a request is checked against its
 * route when it is compiled. A key joins the method and the path, and its value tells which query
 * or body goes out and what comes back. Routes below a repository are written in short form in
 * OfRepository, and BelowRepository puts the common path in front of them. Three interfaces group
 * the routes: those for Git, those for people and those for the profile. Only the two path
 * constants exist at run time.
 */
import type * as Git from 'azure-devops-node-api/interfaces/GitInterfaces.js';
import type * as Graph from 'azure-devops-node-api/interfaces/GraphInterfaces.js';
import type { IdentityRef } from 'azure-devops-node-api/interfaces/common/VSSInterfaces.js';
import type { TeamProjectCollectionReference } from 'azure-devops-node-api/interfaces/CoreInterfaces.js';
import type { PolicyConfiguration } from 'azure-devops-node-api/interfaces/PolicyInterfaces.js';
import type { Said } from '../routes.ts';
import type { OnWire } from './onWire.ts';

/**
 * The fields of a person that are used here. Besides identity they include isRequired, which
 * belongs to a reviewer's place in one pull request.
 */
export type AzureUser = Pick<Git.IdentityRefWithVote, 'id' | 'uniqueName' | 'displayName' | 'isRequired' | 'imageUrl'>;
type AzureRepository = OnWire<Omit<Git.GitRepository, '_links'>>;
export type AzurePullRequest = OnWire<Omit<Git.GitPullRequest, '_links'>>;
/**
 * The content is present only if the query asked for it. The objectId identifies the content,
 * which allows two versions to be compared without loading them.
 */
type AzureItem = OnWire<Pick<Git.GitItem, 'path' | 'gitObjectType' | 'objectId' | 'content'>>;
export type AzureComment = OnWire<Omit<Git.Comment, '_links'>>;
export type AzureCommit = OnWire<Pick<Git.GitCommitRef, 'commitId' | 'comment' | 'author'>>;

/**
 * Comments, identities and properties are declared by hand, because their form in JSON is
 * described more closely here than by the picked fields.
 */
export interface AzureThread extends OnWire<
  Pick<Git.GitPullRequestCommentThread, 'id' | 'publishedDate' | 'isDeleted'>
> {
  readonly comments?: readonly AzureComment[];
  /** The people to whom properties refer, by number. */
  readonly identities?: Readonly<Record<string, Pick<IdentityRef, 'id' | 'uniqueName' | 'displayName'>>>;
  /**
   * Values are wrapped in an object, so a property is read through its $value, which can be text
   * or a number.
   */
  readonly properties?: Readonly<Record<string, { readonly $value?: string | number }>>;
}

/**
 * The wrapper that the service puts around lists. As value is optional, readers have to fall back
 * to an empty list.
 */
interface AzureList<Entry> {
  readonly value?: readonly Entry[];
  readonly count?: number;
}

/**
 * One entry of the list sent to add reviewers. The route that sets a vote names its reviewer in
 * the path instead.
 */
export interface NewReviewer {
  readonly id: string;
  readonly isRequired?: boolean;
}

/**
 * Filters for listing pull requests. The dotted names are single flat keys of the query, not
 * nested objects, hence the quotes.
 */
interface PullRequestQuery {
  readonly 'searchCriteria.creatorId'?: string;
  readonly 'searchCriteria.reviewerId'?: string;
  readonly 'searchCriteria.sourceRefName'?: string;
  readonly 'searchCriteria.targetRefName'?: string;
  readonly 'searchCriteria.sourceRepositoryId'?: string;
  readonly 'searchCriteria.status'?: AzurePullRequest['status'];
  readonly $skip?: number;
  readonly $top?: number;
}

/**
 * One route serves two purposes: path asks for a single item, while scopePath with recursionLevel
 * asks for the entries of a folder.
 */
interface ItemQuery {
  readonly path?: string;
  readonly scopePath?: string;
  readonly recursionLevel?: 'oneLevel';
  readonly includeContent?: boolean;
  readonly $format?: 'json';
  /**
   * The type tells how the version is to be read, so the two are sent together or not at all.
   */
  readonly 'versionDescriptor.versionType'?: 'branch' | 'commit';
  readonly 'versionDescriptor.version'?: string;
}

/**
 * Unlike for items, the version can only be a branch here, since commits are searched backwards
 * from its head.
 */
interface CommitQuery {
  readonly 'searchCriteria.itemPath'?: string;
  readonly 'searchCriteria.itemVersion.versionType'?: 'branch';
  readonly 'searchCriteria.itemVersion.version'?: string;
  readonly 'searchCriteria.$top'?: number;
}

/**
 * For routes that send no body. Query stays undefined for routes that take no parameters beyond
 * their path.
 */
interface Answer<Given, Query = undefined> {
  readonly query?: Query;
  readonly answer: Given;
}

/**
 * For routes that send a body. Given stays undefined where the answer is not used, as when a
 * comment is added to a thread.
 */
interface Change<Body, Given = undefined> {
  readonly body: Body;
  readonly answer: Given;
}

/**
 * Keys hold the method, a space and the rest of the path below the repository. The space in "GET "
 * must stay although nothing follows it: BelowRepository splits at the space, and a key without
 * one would silently drop out of the routes.
 */
interface OfRepository {
  'GET ': Answer<AzureRepository, { readonly includeParent?: boolean }>;
  'GET /refs': Answer<AzureList<OnWire<Pick<Git.GitRef, 'name' | 'objectId'>>>, { readonly filter: string }>;
  'POST /refs': Change<readonly Said<Git.GitRefUpdate>[], AzureList<OnWire<Git.GitRefUpdateResult>>>;
  'GET /commits': Answer<AzureList<AzureCommit>, CommitQuery>;
  'GET /items': Answer<AzureItem & AzureList<AzureItem>, ItemQuery>;
  'POST /pushes': Change<NewPush, { readonly commits?: readonly AzureCommit[] }>;
  'GET /forks/{collection}': Answer<AzureList<AzureRepository>>;

  'GET /pullrequests': Answer<AzureList<AzurePullRequest>, PullRequestQuery>;
  'POST /pullrequests': Change<Said<AzurePullRequest>, AzurePullRequest>;
  'GET /pullrequests/{number}': Answer<AzurePullRequest>;
  'PATCH /pullrequests/{number}': Change<Said<AzurePullRequest>, AzurePullRequest>;
  'GET /pullrequests/{number}/commits': Answer<AzureList<AzureCommit>, { readonly continuationToken?: string }>;
  'GET /pullrequests/{number}/reviewers': Answer<AzureList<OnWire<AzureUser>>>;
  'POST /pullrequests/{number}/reviewers': Change<readonly NewReviewer[]>;
  'PUT /pullrequests/{number}/reviewers/{reviewer}': Change<{
    /**
     * May be left out, but a vote without it does not keep a required reviewer required.
     */
    readonly vote: number;
    readonly isRequired?: boolean;
  }>;
  'DELETE /pullrequests/{number}/reviewers/{reviewer}': Answer<undefined>;

  'GET /pullrequests/{number}/threads': Answer<AzureList<AzureThread>>;
  'POST /pullrequests/{number}/threads': Change<{ readonly comments: readonly Said<AzureComment>[] }>;
  'POST /pullrequests/{number}/threads/{thread}/comments': Change<Said<AzureComment>>;
  'PATCH /pullrequests/{number}/threads/{thread}/comments/{comment}': Change<Said<AzureComment>, AzureComment>;
  'DELETE /pullrequests/{number}/threads/{thread}/comments/{comment}': Answer<undefined>;
}

/**
 * A push moves refs and brings the commits for them in one request. The refUpdates name the branch
 * with the id it is expected to have, and the commits hold the changes on top of it.
 */
interface NewPush {
  readonly refUpdates: readonly Said<Git.GitRefUpdate>[];
  readonly commits: readonly {
    readonly comment: string;
    readonly changes: readonly {
      /**
       * Only adding and editing are allowed by the type, so deleting or renaming a file needs a
       * wider type and probably another form of change.
       */
      readonly changeType: 'add' | 'edit';
      readonly item: { readonly path: string };
      readonly newContent: OnWire<Git.ItemContent>;
    }[];
  }[];
}

/** The first part of most routes. */
export const repository = '/{organization}/{project}/_apis/git/repositories/{repository}';
/**
 * The assertion is needed because a template string otherwise has the type string, and keys built
 * from it could no longer be matched to a route.
 */
export const pullRequest = `${repository}/pullrequests/{number}` as const;

/**
 * Rewrites the keys of OfRepository and keeps their values. From "GET /refs" the method is "GET"
 * and the path "/refs", which gives "GET
 * /{organization}/{project}/_apis/git/repositories/{repository}/refs". From "GET " the path is
 * empty, which gives the route of the repository itself.
 */
type BelowRepository = {
  readonly [
    Name in keyof OfRepository as Name extends `${infer Method} ${infer Path}`
      ? `${Method} ${typeof repository}${Path}`
      : never
  ]: OfRepository[Name];
};

/**
 * Adds the routes that do not lie below a repository, which are therefore written out in full.
 * Parts in braces are filled from the path parameters of a request, such as the organization.
 */
export interface AzureRoutes extends BelowRepository {
  'GET /{organization}/_apis/git/repositories': Answer<AzureList<AzureRepository>>;
  'GET /{organization}/_apis/projectcollections': Answer<AzureList<TeamProjectCollectionReference>>;
  'GET /{organization}/{project}/_apis/git/policy/configurations': Answer<
    AzureList<
      Pick<PolicyConfiguration, 'isEnabled' | 'isDeleted'> & { readonly settings?: Readonly<Record<string, unknown>> }
    >,
    { readonly repositoryId?: string; readonly refName?: string; readonly policyType?: string }
  >;
  'GET /{organization}/_apis/permissions/{namespace}/{permissions}': Answer<
    AzureList<boolean>,
    { readonly tokens: string; readonly alwaysAllowAdministrators: boolean }
  >;
}

/**
 * Routes that tell who is signed in and find people. A subject query gives descriptors, and the
 * route for storage keys turns a descriptor into a value.
 */
export interface GraphRoutes {
  'GET /{organization}/_apis/ConnectionData': Answer<{
    /**
     * Everything in it is optional, so a reader must expect an answer without a user. The account
     * name lies two levels down, in the $value of a property.
     */
    readonly authenticatedUser?: {
      readonly id?: string;
      readonly providerDisplayName?: string;
      readonly properties?: { readonly Account?: { readonly $value?: string } };
    };
  }>;
  'POST /{organization}/_apis/graph/subjectquery': Change<
    Said<Graph.GraphSubjectQuery>,
    AzureList<Pick<Graph.GraphMember, 'descriptor' | 'displayName' | 'principalName'>>
  >;
  'GET /{organization}/_apis/graph/storagekeys/{descriptor}': Answer<Pick<Graph.GraphStorageKeyResult, 'value'>>;
}

/**
 * These paths name no organization, since they concern the user across organizations. The list of
 * accounts is narrowed by memberId, and getOrganizations shows the accountName of its entries.
 */
export interface ProfileRoutes {
  /** The service's documentation only mentions the id. */
  'GET /_apis/profile/profiles/me': Answer<{
    readonly id?: string;
    readonly displayName?: string;
    readonly emailAddress?: string;
  }>;
  'GET /_apis/accounts': Answer<
    AzureList<{ readonly accountId?: string; readonly accountName?: string }>,
    { readonly memberId?: string }
  >;
}
