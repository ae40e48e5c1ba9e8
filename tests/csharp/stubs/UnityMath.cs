#if UNITY_2018_3_OR_NEWER
namespace UnityEngine
{
    public struct Vector2 { public float x, y; }
    public struct Vector2Int { public int x, y; }
    public struct Vector3 { public float x, y, z; }
    public struct Vector3Int { public int x, y, z; }
    public struct Vector4 { public float x, y, z, w; }
    public struct Quaternion { public float x, y, z, w; }
    public struct Color { public float r, g, b, a; }
    public struct Color32 { public byte r, g, b, a; }
    public struct Rect { public float x, y, width, height; }
    public struct Bounds { public Vector3 center, extents; }
}
#endif
