import { generatedFileHeader } from '#codegen/csharp-text/text-blocks.ts'

const [HEADER = ''] = generatedFileHeader('CSharpHandlerGeneratorService').split('\n\n')

/**
 * Runs in the editor alone. Whoever has written new files puts a request beside the record, as the last of them; the
 * record then follows the editor from one phase to the next.
 */
export const editorSupport = (namespace: string): string => `${HEADER}
#if UNITY_EDITOR
#nullable enable

using System;
using System.IO;

using UnityEditor;
using UnityEditor.Compilation;
using UnityEngine;

namespace ${namespace}
{
    /// <summary>Tells Varn whether the generated code compiles here, and whether the game runs with it.</summary>
    internal static class KvxVerification
    {
        private const int SchemaVersion = 1;
        private const int LongestMessage = 2000;
        private const long LargestFile = 64 * 1024;
        private const string SeenRequest = "KvxVerification.SeenRequest";

        [Serializable]
        private sealed class Request
        {
            public int schemaVersion;
            public string unityArtifactRevision = string.Empty;
            public string deploymentArtifactRevision = string.Empty;
        }

        [Serializable]
        private sealed class Record
        {
            public int schemaVersion = SchemaVersion;
            public string unityArtifactRevision = string.Empty;
            public string deploymentArtifactRevision = string.Empty;
            public string verifiedAt = string.Empty;
            public bool compilationPassed;
            public bool playModePassed;
            public string phase = string.Empty;
            public string message = string.Empty;
        }

        private static double _nextLook;
        private static string _compilerError = string.Empty;

        private static string PathOf(string name) => global::System.IO.Path.Combine(global::UnityEngine.Application.dataPath, "..", "Library", "KvxVarn", name);

        [InitializeOnLoadMethod]
        private static void Begin()
        {
            CompilationPipeline.compilationStarted += _ => _compilerError = string.Empty;
            CompilationPipeline.assemblyCompilationFinished += (_, messages) =>
            {
                foreach (var message in messages)
                {
                    if (message.type == CompilerMessageType.Error && _compilerError == string.Empty) _compilerError = message.message;
                }
            };
            EditorApplication.update += Look;
            EditorApplication.playModeStateChanged += OnPlayMode;
            global::UnityEngine.Application.logMessageReceived += OnLog;
        }

        private static void Look()
        {
            if (EditorApplication.timeSinceStartup < _nextLook || EditorApplication.isPlayingOrWillChangePlaymode) return;
            _nextLook = EditorApplication.timeSinceStartup + 1;
            if (!(Read<Request>("request.json") is { schemaVersion: SchemaVersion } request)) return;
            var asked = request.unityArtifactRevision + request.deploymentArtifactRevision;
            if (SessionState.GetString(SeenRequest, string.Empty) != asked)
            {
                SessionState.SetString(SeenRequest, asked);
                if (RecordOf(request) != null) return;
                // The editor may not have seen the new files yet.
                Write(request, "compiling", false, false);
                AssetDatabase.Refresh();
                return;
            }
            if (EditorApplication.isCompiling || EditorApplication.isUpdating) Write(request, "compiling", false, false);
            else if (EditorUtility.scriptCompilationFailed) Write(request, "failed", false, false, _compilerError);
            else if (!(RecordOf(request) is { compilationPassed: true })) Write(request, "awaitingPlayMode", true, false);
        }

        private static void OnPlayMode(PlayModeStateChange state)
        {
            if (!(Read<Request>("request.json") is { schemaVersion: SchemaVersion } request)) return;
            if (state == PlayModeStateChange.EnteredPlayMode) Write(request, "runningPlayMode", true, false);
            else if (state == PlayModeStateChange.ExitingPlayMode && RecordOf(request)?.phase == "runningPlayMode") Write(request, "completed", true, true);
        }

        private static void OnLog(string message, string stackTrace, global::UnityEngine.LogType type)
        {
            if (type != global::UnityEngine.LogType.Exception || !global::UnityEngine.Application.isPlaying) return;
            if (Read<Request>("request.json") is { schemaVersion: SchemaVersion } request && RecordOf(request)?.phase == "runningPlayMode") Write(request, "failed", true, false, message);
        }

        private static Record? RecordOf(Request request)
        {
            var record = Read<Record>("record.json");
            return record?.unityArtifactRevision == request.unityArtifactRevision && record.deploymentArtifactRevision == request.deploymentArtifactRevision ? record : null;
        }

        private static T? Read<T>(string name) where T : class
        {
            try
            {
                var file = new FileInfo(PathOf(name));
                return file.Exists && file.Length <= LargestFile ? JsonUtility.FromJson<T>(global::System.IO.File.ReadAllText(file.FullName)) : null;
            }
            catch (Exception error) when (error is IOException || error is UnauthorizedAccessException || error is ArgumentException)
            {
                return null;
            }
        }

        private static void Write(Request request, string phase, bool compilationPassed, bool playModePassed, string message = "")
        {
            if (message.Length > LongestMessage) message = message.Substring(0, char.IsHighSurrogate(message[LongestMessage - 1]) ? LongestMessage - 1 : LongestMessage);
            var last = RecordOf(request);
            if (last != null && last.phase == phase && last.message == message) return;
            var record = new Record
            {
                unityArtifactRevision = request.unityArtifactRevision,
                deploymentArtifactRevision = request.deploymentArtifactRevision,
                verifiedAt = DateTime.UtcNow.ToString("yyyy-MM-dd'T'HH:mm:ss.fff'Z'", global::System.Globalization.CultureInfo.InvariantCulture),
                compilationPassed = compilationPassed,
                playModePassed = playModePassed,
                phase = phase,
                message = message,
            };
            try
            {
                // Varn reads at any moment, and gets the old record or the new one.
                var draft = PathOf("record.json.draft");
                var target = PathOf("record.json");
                global::System.IO.File.WriteAllText(draft, JsonUtility.ToJson(record));
                if (global::System.IO.File.Exists(target)) global::System.IO.File.Replace(draft, target, null);
                else global::System.IO.File.Move(draft, target);
            }
            catch (Exception error) when (error is IOException || error is UnauthorizedAccessException)
            {
                // The next look tries again.
            }
        }
    }
}
#endif
`
